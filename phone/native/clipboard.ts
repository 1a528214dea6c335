/** expo-clipboard. */
export const clipboard = () => {
  let words = "";
  return {
    ExpoClipboard: {
      getStringAsync: () => words,
      setStringAsync(text: string) {
        words = text;
        return true;
      },
    },
  };
};
