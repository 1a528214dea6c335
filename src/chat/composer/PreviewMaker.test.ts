import { beforeEach, expect, test, vi } from "vitest";
import type { StagedImage } from "../../media-pipeline/previewImage";
import { PreviewMaker } from "./PreviewMaker";

const LINK = "https://a.example";
const OTHER = "https://b.example";

let staged: string[];
let maker: PreviewMaker;
const fetchPreview = vi.fn(async (url: string) => ({
  url: `${url}/found`,
  title: "A",
  imageUrl: `${url}/a.jpg`,
}));

beforeEach(() => {
  vi.useFakeTimers();
  fetchPreview.mockClear();
  staged = [];
  maker = new PreviewMaker({
    fetchPreview,
    // The address is listed before the wait, which leaves 100 ms in which the link can change
    // under a picture.
    async stageImage(address) {
      staged.push(address);
      await new Promise((resolve) => setTimeout(resolve, 100));
      return { uri: address } as StagedImage;
    },
    releaseImage: (uri) => {
      staged = staged.filter((other) => other !== uri);
    },
  });
  // Vitest runs a function returned from `beforeEach` as the cleanup after each test.
  return () => vi.useRealTimers();
});

test("waits for the end of the typing, then shows the page of the link as written", async () => {
  maker.follow("https://a");
  // One millisecond short of the 600 ms pause, so the next link cancels this one before it is
  // fetched.
  await vi.advanceTimersByTimeAsync(599);
  maker.follow(LINK);
  await vi.runAllTimersAsync();
  expect(fetchPreview).toHaveBeenCalledTimes(1);
  expect(maker.ready.getState()).toEqual({ url: LINK, title: "A", image: { uri: `${LINK}/a.jpg` } });
});

test("a picture stays when it is sent, and goes on every other road", async () => {
  maker.follow(LINK);
  // The pause ends at 600 and staging at 700, so the change at 650 falls between them. The late
  // picture is released when it arrives.
  await vi.advanceTimersByTimeAsync(650); // its picture is on its way
  maker.follow(OTHER);
  await vi.runAllTimersAsync();
  expect(staged).toEqual([`${OTHER}/a.jpg`]);

  maker.dismiss();
  expect(staged).toEqual([]);
  maker.follow(null);
  // Still refused: only `take` and `forget` lift a dismissal.
  maker.follow(OTHER);
  await vi.runAllTimersAsync();
  expect(maker.ready.getState()).toBeNull();

  maker.follow(LINK);
  await vi.runAllTimersAsync();
  // `take` empties `ready` before it drops the rest, so neither it nor the later `forget` finds a
  // picture to release.
  expect(maker.take()).toMatchObject({ url: LINK });
  maker.forget();
  expect(staged).toEqual([`${LINK}/a.jpg`]);
});
