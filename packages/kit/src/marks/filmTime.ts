/** A moment of the film: "0:04.1", in an hour's film "1:02:04.1". `digits` after the point. */
export function filmTime(seconds: number, digits = 1): string {
  const unit = 10 ** digits;
  const ticks = Math.max(0, Math.round(seconds * unit));
  const whole = Math.floor(ticks / unit);
  const tail = digits ? `.${String(ticks % unit).padStart(digits, '0')}` : '';
  const [hours, minutes, rest] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60];
  const two = (part: number) => String(part).padStart(2, '0');
  return hours ? `${hours}:${two(minutes)}:${two(rest)}${tail}` : `${minutes}:${two(rest)}${tail}`;
}

/** A length as clocks write it ("0:14"); none where the length is not known. */
export function clockDuration(seconds: number | null | undefined): string | null {
  return typeof seconds === 'number' && Number.isFinite(seconds) && seconds > 0 ? filmTime(seconds, 0) : null;
}

/** Reads a moment as a person types it: "0:04.1", "4,1", "4.1 s" or "1:02:04". Seconds; null for anything else. */
export function readFilmTime(text: string): number | null {
  const parts = text.trim().replace(/\s*s$/, '').replace(',', '.').split(':');
  const isTime =
    parts.length <= 3 &&
    parts.every((part, at) => (at < parts.length - 1 ? /^\d+$/ : /^(?:\d+\.?\d*|\.\d+)$/).test(part));
  return isTime ? parts.reduce((seconds, part) => seconds * 60 + Number(part), 0) : null;
}
