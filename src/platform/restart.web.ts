export async function restartApp() {
  window.location.reload();
}
