/** The first letters of up to two words: "Mara Berg" is MB. */
export const lettersOf = (name: string, most: number): string =>
  name
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, most)
    .map((word) => (/^.\p{M}*/u.exec(word)?.[0] ?? '').toUpperCase())
    .join('');

const personSizes = { row: 'size-6 text-[10px]', head: 'size-[34px] text-read' };

/** A person, by their letters. */
export function PersonFace({ name, size = 'head' }: { name: string; size?: keyof typeof personSizes }) {
  return (
    <span
      aria-hidden
      className={`grid flex-none place-items-center rounded-pill bg-press font-title text-ink ${personSizes[size]}`}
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
