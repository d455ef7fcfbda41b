/** "Ferry 2" where there is a "Ferry" already. */
export function freeName(wanted: string, taken: readonly string[]): string {
  const used = new Set(taken.map((name) => name.toLowerCase()));
  // "Ferry 2" splits into "Ferry" and 2, so the search begins at 3; a name without a number begins
  // at 2.
  const [, stem = wanted, number] = /^(.*\S)\s+(\d+)$/.exec(wanted) ?? [];
  for (let next = Number(number ?? 1) + 1; ; next++) {
    const name = `${stem} ${next}`;
    if (!used.has(name.toLowerCase())) return name;
  }
}
