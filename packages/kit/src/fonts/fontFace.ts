/** A family as CSS takes it, with the system's face until it is there. */
export function fontFace(family: string): string {
  return `${JSON.stringify(family)}, var(--face)`;
}
