/*
 * Shows bold, italic, underline and colour controls at the words chosen inside a text on the
 * stage. The selection brings the rectangle of the words and their current styles; the buttons
 * derive their state from those styles, and a press sends the opposite value over the player's
 * link. Position is worked out in stage pixels and held within the part in sight. Pointer and
 * click events are stopped here, so that using the toolbar does not act on the stage around it.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { ReactNode, SyntheticEvent } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { cssColorToHex } from '../studio/layers/textStyle.ts';
import type { TypedText } from './useTextEditing.ts';
import { ColorChoice } from './ColorChoice.tsx';
import { useSight } from './zoom/stageView.ts';

const styles: { label: string; glyph: ReactNode; property: string; on: string; off: string }[] = [
  { label: 'Bold', glyph: <b className="font-title">B</b>, property: 'font-weight', on: '700', off: '400' },
  { label: 'Italic', glyph: <i>I</i>, property: 'font-style', on: 'italic', off: 'normal' },
  {
    label: 'Underline',
    glyph: <u>U</u>,
    property: 'text-decoration-line',
    on: 'underline',
    off: 'none',
  },
];
/**
 * Must agree with the `h-8` class on the toolbar, since the placing is calculated from this number
 * and not measured.
 */
const HEIGHT = 32;
const GAP = 8;
/** Half of its width, and a little air. */
const HALF = 76;

/** Floats above the chosen words; below them where what is in sight of the picture ends. */
export function TextToolbar({ selection, scale }: { selection: NonNullable<TypedText['selection']>; scale: number }) {
  const link = useFilm().player.link();
  const sight = useSight();
  const { rect, styles: now } = selection;
  // The rectangle is in film units and the gap in screen pixels, so only the former is scaled: y
  // 200 at scale 0.5 gives 100 - 32 - 8 = 60. If that is not below the top of what is in sight,
  // the bar goes under the words.
  const above = rect.y * scale - HEIGHT - GAP;
  // A computed weight is a number, so 600 and more counts as bold. The others are searched for the
  // word, because a decoration line can hold several values, such as `underline line-through`.
  const isOn = ({ property, on }: (typeof styles)[number]) =>
    property === 'font-weight' ? Number(now[property]) >= 600 : (now[property] ?? '').includes(on);
  // The property is part of the request's name, so a colour change and a weight change go out
  // under different names.
  const format = (property: string, value: string) =>
    void link?.requestNewest(`text ${property}`, 'text-format', { [property]: value });
  const colour = cssColorToHex(now.color ?? '') ?? '#ffffff';
  return (
    <div
      role="toolbar"
      aria-label="Text style"
      data-text-toolbar
      className="pointer-events-auto absolute flex h-8 -translate-x-1/2 items-center gap-0.5 rounded-panel bg-raised px-1 text-tool shadow-pop"
      style={{
        left: Math.max(sight.x + HALF, Math.min((rect.x + rect.width / 2) * scale, sight.x + sight.width - HALF)),
        top:
          above > sight.y
            ? above
            : Math.min((rect.y + rect.height) * scale + GAP, sight.y + sight.height - HEIGHT - GAP),
      }}
      // The words keep the focus, and stay chosen.
      onPointerDown={(event) => {
        // Without this the press would move the focus out of the text, and the choice of words
        // with it.
        event.preventDefault();
        event.stopPropagation();
      }}
      onMouseDown={(event) => event.preventDefault()}
      onClick={own}
      onDoubleClick={own}
    >
      {styles.map((style) => (
        <IconButton
          key={style.label}
          label={style.label}
          size="tool"
          on={isOn(style)}
          onClick={() => format(style.property, isOn(style) ? style.off : style.on)}
        >
          {style.glyph}
        </IconButton>
      ))}
      <Popover
        aria-label="Colour of these words"
        // Above or below it would lie on the words.
        side="right"
        align="start"
        finalFocus={(how) => {
          // Returning false keeps the popover from placing the focus itself. After closing by
          // keyboard it is lent back through the link instead.
          if (how === 'keyboard') link?.lendFocus(true);
          return false;
        }}
        trigger={
          <IconButton label="Colour" size="tool">
            <i className="size-[13px] rounded-full ring-[1.5px] ring-line-control" style={{ background: colour }} />
          </IconButton>
        }
      >
        <div onPointerDown={own} onMouseDown={own}>
          <ColorChoice color={colour} onChange={(chosen) => format('color', chosen)} />
        </div>
      </Popover>
    </div>
  );
}

/** Its fields take the focus, though the toolbar does not. */
const own = (event: SyntheticEvent) => event.stopPropagation();
