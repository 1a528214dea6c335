import { router, unstable_useIsNavigating as useIsNavigating, useNavigationContainerRef } from "expo-router";
import type { NavigationState } from "expo-router/react-navigation";
import { useEffect } from "react";
import { closeWindows } from "../ui/layers";
import { unfinishedQuestion } from "../ui/useUnfinished";

interface Options {
  /** To jump to. */
  messageId?: string;
  /** The page in front was only there to lead to a chat: it closes, and going back doesn't show it again. */
  closesPage?: boolean;
}

type Page = NavigationState["routes"][number];

const CHAT = "chat/[id]/index";
/** Nothing is lost with one of these. Wide windows would pile up chats between them all day. */
const PASSED_BY = ["archived", "community/[id]", "locked", "security/[userId]", "user/[id]"];

/** What the frame around all pages knows of them. */
let frame: { pages: () => NavigationState | undefined; isWide: boolean } | null = null;
/** A chat was asked for, and the router hasn't got to it yet: a second tap means the same. */
let isOnTheWay = false;

/**
 * The way to a chat, for everybody who leads there. To one that is open below it goes back: a chat that stood there
 * twice would have two composers for one draft. Beside the list, chats take each other's place.
 *
 * After a wait, ask first whether the person is still where they asked: `useInFront`, or `pageInFront` for what
 * stands beside the pages.
 */
export function goToChat(id: string, { messageId, closesPage = false }: Options = {}) {
  const root = frame?.pages();
  if (!root || isOnTheWay) return;
  // Sheets close with their page. But this chat may be in front already, and a question belongs to no page.
  if (!closesPage) closeWindows();

  const pages = openPages(root);
  // Below a chat beside the list, nobody would find again what is unfinished: whoever leaves it is asked.
  const isLeft = closesPage || (frame?.isWide && unfinishedQuestion(pages.at(-1)?.key));
  const kept = isLeft ? withoutFront(pages) : pages;
  const firstOfChats = kept.findLastIndex(({ name }) => !name.startsWith("chat/")) + 1;
  // Other pages may hold something unfinished: the chat comes on top of them.
  const firstToLeave =
    kept.findLastIndex(({ name }) => !name.startsWith("chat/") && !PASSED_BY.includes(name)) + 1;
  const open = kept.findLastIndex((page) => page.name === CHAT && idOf(page) === id);
  const chat = { pathname: "/chat/[id]", params: { id, ...(messageId && { messageId }) } } as const;
  const goBackTo = (place: number) => {
    if (place < pages.length - 1) router.dismiss(pages.length - 1 - place);
  };

  if (open >= firstToLeave) {
    if (open === pages.length - 1 && !messageId) return;
    goBackTo(open);
    if (messageId) router.dismissTo(chat);
  } else {
    const place = frame?.isWide ? firstOfChats : kept.length;
    goBackTo(place);
    // In place of a page that closes: browsers would have to step back first, and take their time.
    if (place < pages.length) router.replace(chat);
    else router.push(chat);
  }
  isOnTheWay = true;
}

/** Tells the page in front from all others. */
export function pageInFront(): string | undefined {
  let state = frame?.pages();
  let key: string | undefined;
  while (state) {
    const page: Page = state.routes[state.index];
    key = page.key;
    state = page.state as NavigationState | undefined;
  }
  return key;
}

/** Whether this chat, or a page about it, stands beside the list or above it. */
export function isChatInFront(id: string): boolean {
  const root = frame?.pages();
  const front = root && openPages(root).at(-1);
  return front?.name.startsWith("chat/") === true && idOf(front) === id;
}

/** For the frame around all pages. */
export function useWaysToChats(isWide: boolean) {
  const container = useNavigationContainerRef();
  useEffect(() => {
    frame = { pages: () => container.getRootState(), isWide };
  }, [container, isWide]);
  // Not when the pages change: a page that can't be left keeps them as they are.
  const isNavigating = useIsNavigating();
  useEffect(() => {
    if (!isNavigating) isOnTheWay = false;
  }, [isNavigating]);
}

/** In the stack that holds the chats, lowest first. */
function openPages(root: NavigationState): Page[] {
  let state: NavigationState | undefined = root;
  while (state && !state.routeNames.includes(CHAT)) {
    state = state.routes[state.index].state as NavigationState | undefined;
  }
  return state ? state.routes.slice(0, state.index + 1) : [];
}

/** Such a page can lie there once for each of its steps. */
function withoutFront(pages: Page[]): Page[] {
  const front = pages.at(-1)?.name;
  return pages.slice(0, pages.findLastIndex(({ name }) => name !== front) + 1);
}

function idOf({ params }: Page) {
  return (params as { id?: string } | undefined)?.id;
}
