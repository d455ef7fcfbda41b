/** In the place of the context ring, and as wide, while its figures are being read. */
export function MeterReading() {
  return (
    <span aria-hidden data-context-meter="reading" className="flex flex-none animate-late items-center gap-1 px-[5px]">
      <i className="size-[13px] animate-beat rounded-full bg-chosen motion-reduce:animate-none" />
      <i data-meter-number className="h-2 w-6 rounded-pill bg-chosen in-data-[folded~=meter]:hidden" />
    </span>
  );
}
