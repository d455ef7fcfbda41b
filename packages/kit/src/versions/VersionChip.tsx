interface VersionChipProps {
  /** The active version; nothing is drawn without one. */
  version: { name: string; color: string } | null | undefined;
  /** The picture's size, such as "1080 × 1920". */
  size?: string | undefined;
}

/** Names the shown version over the preview. */
export function VersionChip({ version, size }: VersionChipProps) {
  if (!version) return null;
  return (
    <span
      data-version-chip
      className="pointer-events-none absolute top-2 left-2 inline-flex h-mini items-center gap-1.5 rounded-control bg-scrim-film px-1.5 text-micro font-strong text-film"
    >
      <i className="size-[7px] rounded-full" style={{ background: version.color }} />
      {version.name}
      {size && <span className="figures font-plain opacity-80">{size}</span>}
    </span>
  );
}
