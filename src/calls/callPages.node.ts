/** Node has no screens. For tests: which ones were opened. */
const openedCallPages: string[] = [];

export const callPages = {
  open: (conversationId: string) => void openedCallPages.push(conversationId),
  backTo(_conversationId: string) {},
  compareCode(_userId: string) {},
};
