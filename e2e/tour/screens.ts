/** One stop of the tour. */
export interface TourScreen {
  /** One word. */
  name: string;
  /** Nobody is signed in when it is absent. */
  as?: string;
  path: string;
  /** Names of the controls to press from there, in English. */
  taps?: (string | TourStep)[];
  /** An English text that stands there once the screen is ready. */
  shows: string;
  /** English texts that have only so many lines there, whatever the letters. */
  mayCut?: string[];
  /** Exists in development builds only. */
  isForDevelopers?: boolean;
  /** Its pictures show all that can be scrolled to. */
  isWhole?: boolean;
  /** A question stands there, or comes before another one takes its place. */
  asks?: boolean;
}

/** Into the field that has the focus; or on a control that offers more when it is held. */
export type TourStep = { write: string } | { hold: string };

/** What the service knows before the tour: `p001` has the chats. */
export const SEED = { people: 6, chats: 8, messages: 12 };

const GALLERY = [
  "Colours",
  "Texts",
  "Buttons",
  "Icon buttons",
  "Text fields",
  "Avatars",
  "Small controls",
  "Days and times",
  "Sheets, dialogs, toasts",
  "Messages",
  "Empty states",
  "Pictures",
];

const ENCRYPTION_BANNER = "Not end-to-end encrypted yet: waiting for {names} to update Tolvex.";

const PICKED = ["Person 2", "Attach", "Gallery"];

const GROUP_DETAILS = ["Group 1", "Group 1"];

const PLANS = ["Attach", "Plan & costs"];
const NEW_PLAN = [...PLANS, "New plan", { write: "Harbour weekend" }, "Create plan"];
const DINNER = ["Add expense", { write: "84.50" }, "Add expense"];

/** Beside five buttons, and the strip of pictures says the same. */
const PLACE = "{value} of {count}";

export const SCREENS: TourScreen[] = [
  { name: "welcome", path: "/welcome", shows: "Sign in" },
  { name: "login", path: "/login", shows: "Welcome back" },
  { name: "register", path: "/register", shows: "Join with an invite" },
  { name: "server", path: "/server", shows: "Check and use this server" },
  { name: "chats", as: "p001", path: "/chats", shows: "Chats" },
  {
    name: "chat",
    as: "p001",
    path: "/chats",
    taps: ["Person 2"],
    shows: "Message 12",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "group",
    as: "p001",
    path: "/chats",
    taps: ["Group 1"],
    shows: "Message 12",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "message-options",
    as: "p001",
    path: "/chats",
    taps: ["Group 1", { hold: "Message 11" }],
    shows: "Delete for me",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "all-reactions",
    as: "p001",
    path: "/chats",
    taps: ["Group 1", { hold: "Message 11" }, "More reactions"],
    shows: "Smileys and emotion",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "select",
    as: "p001",
    path: "/chats",
    taps: ["Group 1", { hold: "Message 11" }, "Select"],
    shows: "Message 12",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "report",
    as: "p001",
    path: "/chats",
    taps: ["Group 1", { hold: "Message 11" }, "Report"],
    shows: "Something else",
    mayCut: [ENCRYPTION_BANNER],
  },
  // From here on Message 11 stands in the bar above, too.
  {
    name: "pinned",
    as: "p001",
    path: "/chats",
    taps: ["Group 1", { hold: "Message 11" }, "Pin for everyone", "Pinned messages"],
    shows: "Unpin",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "message-info",
    as: "p001",
    path: "/chats",
    taps: ["Group 1", { hold: "Message 12" }, "Info"],
    shows: "Message info",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "mention",
    as: "p001",
    path: "/chats",
    taps: ["Group 1", { write: "Hi @" }],
    shows: "Everyone",
    mayCut: [ENCRYPTION_BANNER, "@all · notifies the whole group"],
  },
  {
    name: "forward",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", { hold: "Message 11" }, "Forward"],
    shows: "Forward to…",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "attach",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Attach"],
    shows: "Share",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "stickers",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Stickers"],
    shows: "Search stickers",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "stickers-import",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Stickers", "Import stickers"],
    shows: "Choose files",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "stickers-new",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Stickers", "Make a sticker from a photo"],
    shows: "Could not cut a subject out of this photo, so the sticker is the whole photo.",
    mayCut: [ENCRYPTION_BANNER],
  },
  { name: "composer", as: "p001", path: "/chats", taps: PICKED, shows: "Rotate photo", mayCut: [PLACE] },
  {
    name: "crop",
    as: "p001",
    path: "/chats",
    taps: [...PICKED, "Crop photo"],
    shows: "Square",
    mayCut: [PLACE],
    asks: true,
  },
  {
    name: "draw",
    as: "p001",
    path: "/chats",
    taps: [...PICKED, "Draw on the photo", "Add emoji"],
    shows: "Undo",
    mayCut: [PLACE],
    asks: true,
  },
  {
    name: "send-contact",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Attach", "Contact"],
    shows: "Person 3",
    mayCut: [ENCRYPTION_BANNER],
  },
  { name: "new-moment", as: "p001", path: "/moments/new", shows: "Write something" },
  {
    name: "moment-words",
    as: "p001",
    path: "/moments/new",
    taps: ["Write something", { write: "Pancakes on Sunday, who is hungry?" }],
    shows: "Share Moment",
    asks: true,
  },
  { name: "close-friends", as: "p001", path: "/moments/close-friends", shows: "Person 2" },
  {
    name: "moment",
    as: "p001",
    path: "/chats",
    taps: [
      ...["Share a new Moment", "Write something", { write: "Pancakes on Sunday, who is hungry?" }],
      ...["Share Moment", "Your Moment"],
    ],
    shows: " · See who",
  },
  { name: "new-poll", as: "p001", path: "/chats", taps: ["Person 2", "Attach", "Poll"], shows: "Send poll" },
  {
    name: "games",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Attach", "Games"],
    shows: "Everyone sees the same result, and nobody can pick it.",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "games-wheel",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Attach", "Games", "Spin the wheel"],
    shows: "Spin it",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "countdown",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Attach", "Countdown"],
    shows: "Start the countdown",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "games-card",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Attach", "Games", "Who pays?", "Draw someone"],
    shows: "Who pays?",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "send-later",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", { write: "See you at the harbour" }, { hold: "Send" }],
    shows: "Pick a day and time",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "send-later-day",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", { write: "See you" }, { hold: "Send" }, "Pick a day and time"],
    shows: "Today",
    mayCut: [ENCRYPTION_BANNER],
  },
  {
    name: "new-meetup",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Attach", "Meetup"],
    shows: "Send meetup",
  },
  {
    name: "chat-map",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Chat map"],
    shows: "Share your live location",
  },
  {
    name: "plans",
    as: "p001",
    path: "/chats",
    taps: ["Person 3", ...PLANS],
    shows: "Plan something together",
  },
  { name: "plan", as: "p001", path: "/chats", taps: ["Person 4", ...NEW_PLAN], shows: "No expenses yet" },
  {
    name: "plan-edit",
    as: "p001",
    path: "/chats",
    taps: ["Person 4", ...NEW_PLAN, "Edit plan"],
    shows: "Delete plan",
  },
  {
    name: "plan-expense",
    as: "p001",
    path: "/chats",
    taps: ["Person 4", ...NEW_PLAN, "Add expense", { write: "84.50" }, "Shares"],
    shows: "PAID BY",
  },
  {
    name: "plan-expenses",
    as: "p001",
    path: "/chats",
    taps: ["Person 4", ...NEW_PLAN, ...DINNER],
    shows: "Food",
    mayCut: ["Paid by {value}"],
  },
  {
    name: "plan-balances",
    as: "p001",
    path: "/chats",
    taps: ["Person 4", ...NEW_PLAN, ...DINNER, "Balances"],
    shows: "SETTLE UP",
  },
  {
    name: "plan-checklist",
    as: "p001",
    path: "/chats",
    taps: ["Person 4", ...NEW_PLAN, "Checklist"],
    shows: "Nothing on the list yet",
  },
  // Somebody else's phone, so that both have keys for the security code.
  { name: "details", as: "p002", path: "/chats", taps: ["Person 1", "Person 1"], shows: "Wallpaper" },
  {
    name: "wallpaper",
    as: "p002",
    path: "/chats",
    taps: ["Person 1", "Person 1", "Wallpaper"],
    shows: "My bubbles in this chat",
    mayCut: ["Night doodles", "Day doodles", "Aurora", "Nebula", "Orbits", "City lights", "Morning haze"],
  },
  {
    name: "security-code",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Person 2", "Encryption"],
    shows: "Security code",
  },
  {
    name: "wrapped",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Person 2", "This chat's year in numbers"],
    shows: "Tolvex Wrapped",
  },
  { name: "group-details", as: "p001", path: "/chats", taps: GROUP_DETAILS, shows: "PERMISSIONS" },
  {
    name: "add-member",
    as: "p001",
    path: "/chats",
    taps: [...GROUP_DETAILS, "Add member"],
    shows: "Share recent messages",
  },
  {
    name: "group-link",
    as: "p001",
    path: "/chats",
    taps: [...GROUP_DETAILS, "Invite via link or QR code", "Create link"],
    shows: "Copy link",
  },
  {
    name: "group-invite",
    as: "p001",
    path: "/group-invite",
    shows: "Ask someone in the group for a new one.",
  },
  {
    name: "profile",
    as: "p001",
    path: "/chats",
    taps: [...GROUP_DETAILS, "Person 2", "View profile"],
    shows: "Security code",
  },
  { name: "edit-profile", as: "p001", path: "/profile/edit", shows: "LINKS" },
  { name: "broadcasts", as: "p001", path: "/broadcast", shows: "No broadcast lists yet" },
  { name: "new-broadcast", as: "p001", path: "/broadcast/edit", shows: "Person 2" },
  { name: "new-chat", as: "p001", path: "/chat/new", shows: "Person 2" },
  { name: "new-group", as: "p001", path: "/chat/new?members=somebody", shows: "Person 2" },
  {
    name: "new-community",
    as: "p001",
    path: "/chat/new?kind=community",
    shows:
      "Its admins post news here, and its members can join the groups you put in it. Pick some friends now, or share its link later.",
  },
  { name: "calls", as: "p001", path: "/calls", shows: "No calls yet" },
  {
    name: "new-call-link",
    as: "p001",
    path: "/calls",
    taps: ["Create call link"],
    shows: "Create and share",
  },
  {
    name: "call-link",
    as: "p001",
    path: "/call-link",
    shows: "This call link was deleted or has expired",
  },
  {
    name: "schedule-call",
    as: "p001",
    path: "/chats",
    taps: ["Person 2", "Attach", "Schedule call"],
    shows: "Schedule a call",
    mayCut: [ENCRYPTION_BANNER],
  },
  { name: "search", as: "p001", path: "/search", shows: "Search your messages" },
  { name: "finds", as: "p001", path: "/search", taps: [{ write: "message" }], shows: "Person 2" },
  { name: "starred", as: "p001", path: "/starred", shows: "Nothing starred yet" },
  {
    name: "shared-media",
    as: "p002",
    path: "/chats",
    taps: ["Person 1", "Person 1", "Media, links and files"],
    shows: "No photos or videos yet",
  },
  {
    name: "export",
    as: "p002",
    path: "/chats",
    taps: ["Person 1", "Person 1", "Export chat"],
    shows: "Without media",
  },
  { name: "archived", as: "p001", path: "/archived", shows: "Archived" },
  { name: "locked", as: "p001", path: "/locked", shows: "Locked chats", asks: true },
  { name: "settings", as: "p001", path: "/settings", shows: "THIS DEVICE", isWhole: true },
  { name: "status", as: "p001", path: "/settings", taps: ["Set a status"], shows: "CLEAR AFTER" },
  { name: "accounts", as: "p001", path: "/accounts", shows: "Add account" },
  { name: "language", as: "p001", path: "/settings", taps: ["Language"], shows: "Español" },
  { name: "encryption", as: "p001", path: "/encryption", shows: "Sealed end to end", isWhole: true },
  {
    name: "data-saver",
    as: "p001",
    path: "/settings",
    taps: ["Use less data for calls"],
    shows: "Always",
  },
  { name: "storage", as: "p001", path: "/storage", shows: "KEEP AT MOST" },
  {
    name: "delete-account",
    as: "p001",
    path: "/settings",
    taps: ["Delete account"],
    shows: "Delete my account",
  },
  { name: "devices", as: "p001", path: "/devices", shows: "Link a computer" },
  { name: "passkeys", as: "p001", path: "/passkeys", shows: "Passkeys" },
  {
    name: "phrase-check",
    as: "p001",
    path: "/phrase-check",
    taps: ["Check your recovery phrase", { write: "password" }, "Continue"],
    shows: "I can't find it",
  },
  {
    name: "photo",
    as: "p001",
    path: "/media/00000000-0000-7000-8000-000000000000",
    shows: "This photo could not be opened.",
  },
  { name: "not-found", as: "p001", path: "/nowhere", shows: "Nothing here" },
  // Last, since it rings at Person 1 and goes on beside other screens.
  {
    name: "call",
    as: "p002",
    path: "/chats",
    taps: ["Person 1", "Voice call"],
    shows: "End",
    mayCut: ["End-to-end encrypted"],
  },
  ...GALLERY.map((group) => ({
    name: `gallery-${group.toLowerCase().replace(/\W+/g, "-")}`,
    path: `/dev/gallery?group=${encodeURIComponent(group)}`,
    shows: group,
    isForDevelopers: true,
    isWhole: true,
  })),
];
