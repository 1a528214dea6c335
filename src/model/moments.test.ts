/*
 * Checks the two rules of CreateMomentRequest that span several fields: what each kind needs, and
 * what a sealed moment must leave out. A row holds a request and the messages expected for it, an
 * empty list meaning that it is accepted.
 */
import { expect, test } from "vitest";
import { uuidv7 } from "./ids";
import { CreateMomentRequest } from "./moments";
import { faultsOf } from "./testing/faultsOf";

const id = uuidv7();
const blobId = uuidv7();
/**
 * The empty `keys` list is valid, since the schema limits only its greatest length.
 */
const sealed = { item: { e2ee: 1, sk: "moment-key", dv: uuidv7(), n: "", c: "AAAA", sg: "AA" }, keys: [] };

const incomplete = "A photo Moment needs its picture, a text Moment its words and backdrop";
const leaking = "A sealed Moment keeps its words inside";

// Rows without a `kind` count as photos, because the default is filled in before the rules run.
test.each([
  ["a photo", { blobId, caption: "Home" }, []],
  ["a photo without its picture", { caption: "Home" }, [incomplete]],
  ["words on a backdrop", { kind: "text", text: "Hi", background: "ocean" }, []],
  ["words without a backdrop", { kind: "text", text: "Hi" }, [incomplete]],
  ["sealed words", { id, kind: "text", sealed }, []],
  ["a sealed photo", { id, blobId, sealed }, []],
  ["a sealed photo without its picture", { id, sealed }, [incomplete]],
  ["a sealed photo without an id", { blobId, sealed }, [leaking]],
  ["a sealed photo with its caption in the clear", { id, blobId, sealed, caption: "Home" }, [leaking]],
  [
    "a sealed text with its backdrop in the clear",
    { id, kind: "text", sealed, background: "ocean" },
    [leaking],
  ],
])("%s: %o gives %j", (_name, request, faults) => {
  expect(faultsOf(CreateMomentRequest, request)).toEqual(faults);
});
