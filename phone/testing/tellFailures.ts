import { afterEach } from "vitest";
import { describePhones } from "./startPhones";

afterEach(({ task }) => {
  if (task.result?.state === "fail") console.error(describePhones());
});
