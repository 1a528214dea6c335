/** Before a camera looks for codes. Phones bring their own decoder. */
export function prepareQrDecoder() {}
