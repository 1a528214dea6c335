import type { Person } from "./Person";

/** A newcomer, from the invite to the chats. The phone may have another account already. */
export async function register(person: Person, server: string) {
  await person.press("Change");
  await chooseServer(person, server);
  await person.press("I have an invite code");
  await person.write("Invite code", "BV-PLAY-2345");
  await person.write("Username", person.name.toLowerCase());
  await person.write("Display name", person.name);
  await person.write("Password", "password");
  await person.press("Create account");
  if (person.phone.hasCalls) await person.answer("phone calls", false);
  if (!person.phone.permissions.has("notifications")) await person.answer("notifications", true);
  await createKeys(person);
}

/** The app waits six seconds for the server's answer. On a busy machine that can be too little. */
async function chooseServer(person: Person, server: string) {
  const place = server.replace("http://", "");
  let outcome = "";
  while (outcome !== place) {
    await person.write("Server address", server);
    await person.seeNoMore(/^Could not reach the server/);
    await person.press("Check and use this server");
    const view = await person.see(new RegExp(`^(${place}|Could not reach the server.*)$`));
    outcome = person.phone.app.screen.nameOf(view);
  }
}

async function createKeys(person: Person) {
  await person.press("Create my recovery phrase");
  await person.press("Show the recovery phrase");
  await person.see(/^Word 12: \w+$/);
  const words = person.seeAll(/^Word \d+: \w+$/);
  await person.press("I wrote it down");
  await person.see(/^Word \d+$/);
  for (const question of person.seeAll(/^Word \d+$/)) {
    await person.press(words.find((word) => word.startsWith(`${question}:`))!);
  }
  await person.press("Turn on encryption");
  await person.press("Start chatting");
}
