const ENTER = 'Function("enterPipMode", this@ExpoPipModule::enterPipMode)';
const LEAVE = 'Function("leavePipMode") { appContext.currentActivity?.moveTaskToBack(false) }';

/** The library for the small window opens it, but has no way to close it once the call is over. */
module.exports = (source) =>
  source.includes(LEAVE)
    ? source
    : source
        .replace(ENTER, `${ENTER}\n\n        ${LEAVE}`)
        // Only to hear of the window, which the app does by itself. It fails when the app starts on its way out.
        .replace(/^ +attachFragment\(\)$/m, "");
