// Before the tests on phones, also when one is run by itself: they need the script that a phone would get.
import { bundleForPhone } from "../../scripts/buildPhone.mjs";

export default async function setup() {
  process.env.PHONE_BUNDLE ??= await bundleForPhone("node_modules/.cache/phone");
}
