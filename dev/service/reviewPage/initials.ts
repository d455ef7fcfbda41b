/** Two letters for somebody: "Ingrid Holt" is "IH", "Mara" is "MA". */
export function initials(name: string): string {
  const words = name.trim().split(/\s+/);
  const letters =
    words.length > 1
      ? [words[0]!, words.at(-1)!].map((word) => Array.from(word)[0])
      : Array.from(name.trim()).slice(0, 2);
  return letters.join('').toUpperCase();
}

export const momentOf = (anchor: { time?: number; start?: number; at?: number } | null): number | undefined =>
  anchor?.time ?? anchor?.start ?? anchor?.at;
