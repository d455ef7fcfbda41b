import { classNames } from '../classNames.ts';
import { splitSharedName } from './sharedName.ts';

/** Characters at a name's end that are never cut off. */
const tailLimit = 9;

/** What tells a name from its neighbours stands at its end: a last word, a number, the ending. */
export function cutName(name: string): { head: string; tail: string; spaced: boolean } {
  const blank = name.trimEnd().lastIndexOf(' ');
  if (blank > 0 && name.length - blank - 1 <= tailLimit)
    return { head: name.slice(0, blank).trimEnd(), tail: name.slice(blank + 1), spaced: true };
  const cutAt = (place: number) => ({ head: name.slice(0, place), tail: name.slice(place), spaced: false });
  const stem = name.replace(/(?<=.)\.[^.]*$/, '');
  const digits = stem.search(/\d+ *$/);
  const cut = Math.max(digits, name.length - tailLimit);
  if (digits >= 0 && cut > 0 && cut < stem.length) return cutAt(cut);
  return cutAt(name.length - stem.length <= tailLimit ? stem.length : name.length);
}

interface CutNameProps {
  name: string;
  /** A name near it that may begin alike: what tells the two apart stays in sight. */
  beside?: string | undefined;
  className?: string | undefined;
}

/** A name on one line that loses its middle, never its end. The text stays whole for those who hear or copy it. */
export function CutName({ beside, className, name }: CutNameProps) {
  const differing = beside ? splitSharedName(name, beside, { maxTail: 12 }) : null;
  const { head, spaced, tail } = differing ? { ...differing, spaced: false } : cutName(name);
  return (
    <span className={classNames('flex overflow-hidden whitespace-pre', className)}>
      <span data-cut-head className="overflow-hidden text-ellipsis">
        {head}
      </span>
      <span data-cut-tail className="flex-none">
        {spaced ? ` ${tail}` : tail}
      </span>
    </span>
  );
}
