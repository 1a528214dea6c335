/*
 * Checks which links the app takes as its own and where each one leads, by passing whole strings
 * to redirectSystemPath and the group link functions. A recognised link becomes a route with its
 * token as a parameter, and everything else has to come back unchanged. The last test switches the
 * server address between its checks, so the order of its steps matters.
 */
import { expect, test } from "vitest";
import { WEB_ORIGIN } from "../foundation/config";
import { setApiUrl } from "../foundation/serverAddress";
import { groupInviteTokenOf, groupInviteUrl, redirectSystemPath } from "./deepLinks";

const token = "AbCdEfGhIjKlMnOpQrSt_w"; // also the text of 16 bytes, as a call link needs it
/**
 * Twenty-two characters hold 132 bits, four more than 16 bytes need. The w ends in four zero bits,
 * but the - ends in 1110, so this is not the exact text of any 16 bytes.
 */
const notBytes = "AbCdEfGhIjKlMnOpQrSt_-"; // its last bits say something

test.each([
  [`${WEB_ORIGIN}/group#${token}`, `/group-invite?t=${token}`],
  [`${WEB_ORIGIN}/group/#${token}`, `/group-invite?t=${token}`],
  [`tolvex://group#${token}`, `/group-invite?t=${token}`],
  [`tolvex://group/#${token}?from=mail`, `/group-invite?t=${token}`],
  [`Join us: ${WEB_ORIGIN}/group#${token} (tonight)`, `/group-invite?t=${token}`],
  [`${WEB_ORIGIN}/call#${token}`, `/call-link?k=${token}`],
  [`tolvex://call/#${token}`, `/call-link?k=${token}`],
  [`${WEB_ORIGIN}/group#${token} or ${WEB_ORIGIN}/call#${token}`, `/call-link?k=${token}`],
])("%s leads to its page", (path, route) => {
  // The row with both links expects the call page, although the group link stands first:
  // redirectSystemPath looks for a call link before a group link.
  expect(redirectSystemPath({ path })).toBe(route);
});

test.each([
  "/chats",
  `${WEB_ORIGIN}/group#${token.slice(1)}`,
  `${WEB_ORIGIN}/group#${token}x`,
  `${WEB_ORIGIN}/group//#${token}`,
  `${WEB_ORIGIN.replace("https", "http")}/group#${token}`,
  `${WEB_ORIGIN.replace(".", "x")}/group#${token}`,
  `${WEB_ORIGIN.toUpperCase()}/group#${token}`,
  `${WEB_ORIGIN}/call#${notBytes}`,
])("%s stays as it is", (path) => {
  expect(redirectSystemPath({ path })).toBe(path);
});

test("a link leads to the server in use, where everybody can open it, and is read as it was written", async () => {
  for (const server of ["http://localhost:4800", "https://chat.home/(ours)+more"]) {
    await setApiUrl(server);
    expect(groupInviteUrl(token)).toBe(`${server}/group#${token}`);
    expect(groupInviteTokenOf(groupInviteUrl(token))).toBe(token);
  }
  expect(groupInviteTokenOf(`${WEB_ORIGIN}/group#${token}`)).toBe(token);
  // The loop left its second server in use, so an address of the first no longer counts.
  expect(groupInviteTokenOf(`http://localhost:4800/group#${token}`)).toBeNull();

  // Opened by its address, it would show the other person's page.
  await setApiUrl("http://ben.localhost:4800");
  for (const host of ["ana.localhost:4800", "localhost:4800"])
    expect(groupInviteTokenOf(`http://${host}/group#${token}`)).toBe(token);
  for (const host of ["ana.localhost:4801", "ana.localhost.example:4800"])
    expect(groupInviteTokenOf(`http://${host}/group#${token}`)).toBeNull();
});
