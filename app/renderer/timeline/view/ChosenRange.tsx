import { useStudio } from '../../studio/store/studioStore.ts';

/** The chosen stretch of the film, as high as what it lies in. */
export function ChosenRange({ className }: { className: string }) {
  const range = useStudio((studio) => studio.rangeSelection);
  if (!range) return null;
  return (
    <i
      className={`pointer-events-none absolute inset-y-0 ${className}`}
      style={{
        left: `calc(var(--pps) * ${range.start} * 1px)`,
        width: `calc(var(--pps) * ${range.end - range.start} * 1px)`,
      }}
    />
  );
}
