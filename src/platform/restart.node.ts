/** Tests put their own in its place. */
export async function restartApp() {}
