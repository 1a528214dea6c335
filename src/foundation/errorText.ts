/** For logs. What the person reads is `errorMessage`. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
