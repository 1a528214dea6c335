/** The library for the phone's own call screen is older than React Native is here. */
module.exports = (source) =>
  source
    // Two functions of one name are refused by now: the app would not even start.
    .replace(
      /@ReactMethod(\s+public void (?:displayIncomingCall|startCall)\(String uuid, String number, String callerName\) )/g,
      "$1",
    )
    // It would end the app together with its page, as when that is swiped away during a call.
    .replace("reactContext.addLifecycleEventListener(this);", "")
    // Tablets have no settings for calls. Not to find them would end the app, too.
    .replace(
      /^( +)(context\.startActivity\(intent\);)$/gm,
      "$1try { $2 } catch (RuntimeException error) { }",
    );
