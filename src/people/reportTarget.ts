export interface ReportTarget {
  user: { id: string; displayName: string; blocked: boolean };
  /** Absent when the person is reported, not something they wrote. */
  message?: { id: string; conversationId: string; excerpt: string };
}
