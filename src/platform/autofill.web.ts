/** Browsers know it from an old one by the new password beside it. */
export const NEW_USERNAME = "username";
