import { classNames } from '@vantora/kit/classNames.ts';

/** Dark words lie on a light ground in their own look, too. */
const isDark = (colour: string) =>
  [1, 3, 5].reduce((sum, at) => sum + Number.parseInt(colour.slice(at, at + 2), 16), 0) < 384;

/** How words of these colours read over a picture. */
export const CaptionSample = ({ highlight, text }: { text: string; highlight: string }) => (
  <span
    aria-hidden
    className={classNames('rounded-[6px] px-2 py-0.5 text-[15px] font-title', isDark(text) && 'bg-[#fff6ec]')}
    style={{ color: text }}
  >
    this is{' '}
    <b className="font-title" style={{ color: highlight }}>
      how
    </b>{' '}
    it reads
  </span>
);
