const [most, longest] = [3, 160];

/** Whatever could be an address, a person's or a code. */
const tellsTooMuch = [
  /:\/\/|\bwww\.|\b[\w-]+(?:\.[\w-]+)+\//i,
  /\S@\S+\.\S/,
  /[a-z\d]{12,}/i,
  /\b[a-z\d]{3,}(?:-[a-z\d]{3,})+\b/i,
  /\b(?=[a-z\d]*\d)(?=[a-z\d]*[a-z])[a-z\d]{6,}\b/i,
  /\w=\S/,
  /\b(?:token|code|secret|key|password|state|session) *:/i,
];

/** The few lines of an agent's sign-in that a report may hold. */
export function signInLines(lines: readonly string[]): string {
  return lines
    .map((line) => line.trim())
    .filter((line) => line && !tellsTooMuch.some((sign) => sign.test(line)))
    .slice(-most)
    .map((line) => line.slice(0, longest))
    .join('\n');
}
