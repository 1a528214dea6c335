/** On the first page, as on a phone: the one shown now may belong to an account that is no longer in use. */
export async function restartApp() {
  window.location.replace("/");
}
