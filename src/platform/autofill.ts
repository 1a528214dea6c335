/** Marks the field for the name of a new account. */
export const NEW_USERNAME = "username-new";
