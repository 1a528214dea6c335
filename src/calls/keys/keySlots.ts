/** In the ring of media keys that all people of a call share. */
export const KEY_SLOTS = 16;

/** Every call of a link has this one: its key follows from the link. */
export const LINK_KEY_ID = "AAAAAAAAAAAAAAAA";
