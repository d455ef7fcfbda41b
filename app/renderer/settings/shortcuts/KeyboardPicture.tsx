/*
 * Draws the keyboard as a CSS grid and lets the person pick a key or toggle a modifier on it. The
 * rows from keyboardRows are laid out by running column sums, and the arrows are added by hand at
 * the end of the bottom row. Each cap becomes a modifier button, an inert label or a key button.
 * No state is kept here: the held layer and the picked key come in as props, and clicks go back
 * through onMod and onPick.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import { systemWords } from '../../frame/platform.ts';
import { keyboardRows, type Cap, type Keyboard, type Modifier } from './keyboard.ts';
import { keyName } from './keyName.ts';
import { ScopeDot, type ShortcutRow } from './ScopeDot.tsx';

interface KeyboardPictureProps {
  keyboard: Keyboard;
  /** The modifiers held, as letters. */
  layer: string;
  /** What a key runs in this layer. */
  onKey: (code: string) => ShortcutRow[];
  isShown: (row: ShortcutRow) => boolean;
  picked: string | undefined;
  onPick: (code: string) => void;
  onMod: (modifier: Modifier) => void;
}

/**
 * The rest props, here called keys, are the four that a KeyCap needs besides the keyboard, so the
 * main rows and the arrows get the same set.
 */
export function KeyboardPicture({ keyboard, layer, onMod, ...keys }: KeyboardPictureProps) {
  const roving = useRoving<HTMLDivElement>('grid');
  const rows = keyboardRows(keyboard, systemWords.systemKey);
  // The order of the tests matters: a modifier comes first, then an idle cap. Idle is compared
  // with undefined, so a cap whose text is blank still stays inert and does not turn into a
  // button.
  const draw = (cap: Cap, column: number, row: number) => {
    // One unit is four grid columns, which turns every quarter unit into a whole span: a 2.25 unit
    // Shift takes 9 of the 60 columns, and a full row of 15 units takes all of them.
    const place = {
      gridColumn: `${column} / span ${cap.units * 4}`,
      gridRow: cap.tall ? `${row} / span 2` : row,
    };
    return (
      <span key={cap.code} className="grid" style={place}>
        {cap.modifier ? (
          <ModifierCap modifier={cap.modifier} layer={layer} onMod={onMod} />
        ) : cap.idle !== undefined ? (
          <span className={classNames(capLook, 'text-ink-3')}>{cap.idle}</span>
        ) : (
          <KeyCap code={cap.code} keyboard={keyboard} short={cap.code === 'Escape'} {...keys} />
        )}
      </span>
    );
  };
  return (
    <div
      {...roving}
      role="group"
      aria-label="Keyboard"
      data-shape={keyboard.iso ? 'iso' : 'ansi'}
      className="grid grid-cols-[repeat(60,minmax(0,1fr))] grid-rows-[1.75rem_repeat(5,2.75rem)] text-micro"
    >
      {rows.map((row, at) => {
        // Grid lines count from 1. The start is saved before the width is added: after thirteen
        // caps of one unit, Backspace starts at column 53 and spans 8, up to the last column.
        let column = 1;
        return row.map((cap) => {
          const own = column;
          column += cap.units * 4;
          return draw(cap, own, at + 1);
        });
      })}
      <span className="grid grid-cols-3 grid-rows-2" style={{ gridColumn: '49 / span 12', gridRow: 6 }}>
        {['ArrowLeft', 'ArrowUp', 'ArrowRight', 'ArrowDown'].map((code) => {
          // Left and Right fill both half rows, while Up and Down take one each. The order of the
          // codes places them: automatic placement puts Down into the only free cell, which is
          // under Up.
          const isShort = code === 'ArrowUp' || code === 'ArrowDown';
          return (
            <span key={code} className={classNames('grid', !isShort && 'row-span-2')}>
              <KeyCap code={code} keyboard={keyboard} short={isShort} {...keys} />
            </span>
          );
        })}
      </span>
    </div>
  );
}

const capLook =
  'relative m-[1.5px] flex min-w-0 flex-col items-start justify-between overflow-hidden rounded-[5px] bg-sunk px-1.5 py-1 text-left leading-3';
/**
 * The look of a pressed cap hangs on aria-pressed, so what is seen and what is announced cannot
 * differ.
 */
const pressable = 'transition-colors hover:bg-press aria-pressed:bg-solid aria-pressed:text-on-solid';

interface KeyCapProps extends Pick<KeyboardPictureProps, 'keyboard' | 'onKey' | 'isShown' | 'picked' | 'onPick'> {
  code: string;
  short: boolean;
}

function KeyCap({ code, keyboard, short, onKey, isShown, picked, onPick }: KeyCapProps) {
  const rows = onKey(code);
  // Hidden scopes only affect the look. The label, the tooltip and the mark for a change use all
  // rows, and a key whose rows are all hidden is dimmed.
  const shown = rows.filter(isShown);
  // A key has room for one shortcut, so one that can be changed goes before a locked one.
  const first = shown.find(({ locked }) => !locked) ?? shown[0];
  const name = keyName(code, keyboard);
  const labels = rows.map(({ label }) => label);
  return (
    <button
      type="button"
      data-rove=""
      aria-label={labels.length > 0 ? `${name.full}: ${labels.join(', ')}` : name.full}
      aria-pressed={picked === code}
      title={labels.join('\n') || undefined}
      onClick={() => onPick(code)}
      className={classNames(
        capLook,
        pressable,
        short && 'justify-center! py-0!',
        first ? 'text-ink' : 'text-ink-3',
        rows.length > 0 && !first && 'opacity-45',
      )}
    >
      <span className="flex w-full items-center gap-1">
        <span className={classNames('truncate', first && 'font-strong')}>{name.face}</span>
        {first && code !== 'Escape' && <ScopeDot scope={first.scope} className="ml-auto" />}
      </span>
      {first && !short && <span className="w-full truncate text-[9.5px] opacity-80">{first.label}</span>}
      {rows.some(({ changed }) => changed) && (
        <i title="Changed" className="absolute right-1 bottom-1 size-1 rounded-full bg-current" />
      )}
    </button>
  );
}

interface ModifierCapProps extends Pick<KeyboardPictureProps, 'layer' | 'onMod'> {
  modifier: Modifier;
}

function ModifierCap({ modifier, layer, onMod }: ModifierCapProps) {
  const glyph = systemWords.modifierKeys[modifier];
  const word = modifier === 'g' ? undefined : systemWords.modifierWords?.[modifier];
  // AltGr is drawn but cannot be pressed, because no layer contains "g": placeKey builds layers
  // from m, c, a and s.
  if (modifier === 'g') return <span className={classNames(capLook, 'text-ink-3')}>{glyph}</span>;
  return (
    <button
      type="button"
      data-rove=""
      aria-label={`Show ${word ?? glyph} shortcuts`}
      aria-pressed={layer.includes(modifier)}
      onClick={() => onMod(modifier)}
      className={classNames(capLook, pressable, 'text-ink-2')}
    >
      <span>{glyph}</span>
      {word && <span className="w-full truncate text-[9.5px]">{word}</span>}
    </button>
  );
}
