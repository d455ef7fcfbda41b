/** The first letters of up to two words: "Mara Berg" is MB. */
const lettersOf = (name: string, most: number) =>
  name
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, most)
    .map((word) => (/^.\p{M}*/u.exec(word)?.[0] ?? '').toUpperCase())
    .join('');

/** A person, by their letters. */
export function PersonFace({ name }: { name: string }) {
  return (
    <span
      aria-hidden
      className="grid size-[34px] flex-none place-items-center rounded-pill bg-press text-read font-title text-ink"
    >
      {lettersOf(name, 2)}
    </span>
  );
}

/** A workspace, by its letter. */
export function WorkspaceFace({ name }: { name: string }) {
  return (
    <span
      aria-hidden
      className="grid size-5 flex-none place-items-center rounded-control bg-[#a85518] text-micro font-title text-white"
    >
      {lettersOf(name, 1)}
    </span>
  );
}
