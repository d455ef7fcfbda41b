/** The sentence to show for a failure: its own when it was written for the person, else the caller's. */
export function failureText(failure: unknown, fallback: string): string {
  // By name, since a refusal that crossed the bridge is no longer of its class.
  return failure instanceof Error && failure.name === 'Refusal' ? failure.message : fallback;
}
