import { expect, test } from "vitest";
import { FEW_LOOKS } from "./tour/looks";
import { report } from "./tour/report";
import { SCREENS } from "./tour/screens";
import { tour } from "./tour/tour";

test("every screen can be read, named and hit, in small windows and large letters too", async () => {
  const screens = SCREENS.filter(({ isForDevelopers }) => !isForDevelopers);
  const visits = await tour({ screens, looks: FEW_LOOKS, takesPictures: false });
  expect(report(visits)).toBe("");
});
