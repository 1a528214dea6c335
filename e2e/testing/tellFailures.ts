import { afterEach } from "vitest";
import { describePages } from "./whatPagesShow";

afterEach(async ({ task }) => {
  if (task.result?.state === "fail") console.error(await describePages());
});
