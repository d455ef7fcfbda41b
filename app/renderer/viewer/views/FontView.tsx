/*
 * Loads a font file under a face name and shows a sample text in it that can be edited. `FontView`
 * owns the loading and the release of the font, and mounts `Specimen` only when there is a face to
 * draw with. `Specimen` holds the look (size, weight, background) and the text, which its controls
 * change. The editable paragraph is left to the browser while someone types; React puts a new one
 * there when a sample is chosen.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { ChromeIsland } from '@vantora/kit/popups/ChromeIsland.tsx';
import { useEffect, useState } from 'react';
import { loadFontFile } from './fontFiles.ts';
import { Sheet } from './Room.tsx';
import type { ViewedFile } from './viewedFile.ts';

const samples = {
  Sentence: 'Every morning, six-forty',
  Letters: 'ABCDEFGHIJKLMNOPQRSTUVWXYZ abcdefghijklmnopqrstuvwxyz',
  Numbers: '0123456789 $€£ % & @ # ! ?',
};
/**
 * The look at the start, and the one to which Reset returns. The cast keeps `ground` open to both
 * values, where inference would make it any string.
 */
const atFirst = { size: 64, weight: 400, ground: 'paper' as 'paper' | 'night' };

/** A font file as a specimen that can be tried. */
export function FontView({ address, file, name }: ViewedFile) {
  // A file without font details gives an empty object here, so each of these may be undefined and
  // has its fallback below.
  const { family, style, symbols, variable } = (file.font ?? {}) as {
    family?: string;
    style?: string;
    symbols?: string;
    variable?: true;
  };
  const [loaded, setLoaded] = useState<{ face: string } | 'failed'>();
  useEffect(() => {
    let isOver = false;
    // Only an explicit `true` counts as variable; undefined is passed on as false.
    const { font, release } = loadFontFile(address, variable === true);
    font.then(
      (found) => isOver || setLoaded({ face: found.family }),
      () => isOver || setLoaded('failed'),
    );
    // Runs when the address changes or the view goes. The flag keeps a late answer from setting
    // state, and `release` gives back what this loading took.
    return () => {
      isOver = true;
      release();
    };
  }, [address, variable]);

  // Undefined means still loading. Both cases share one status element, so the change from loading
  // to failure happens within it.
  if (!loaded || loaded === 'failed') {
    return (
      <Sheet>
        <div role="status" data-viewer-font className="m-auto text-center text-read">
          {loaded ? (
            <>
              <b className="font-strong">This font can’t be previewed</b>
              <p className="text-ink-2">The file may be damaged or use an unsupported font format.</p>
            </>
          ) : (
            <span className="animate-late">Loading font…</span>
          )}
        </div>
      </Sheet>
    );
  }
  // Without a family the file's name serves as title, less its last ending: "display.v2.ttf"
  // becomes "display.v2". A font with symbols gets these as its only sample, since letters and
  // numbers may not be in it.
  return (
    <Specimen
      face={loaded.face}
      title={family ?? name.replace(/\.[^.]+$/, '')}
      style={style}
      samples={symbols ? { Symbols: symbols } : samples}
      isVariable={variable === true}
    />
  );
}

interface SpecimenProps {
  face: string;
  title: string;
  style: string | undefined;
  isVariable: boolean;
  /** By their names. The first one stands there at first. */
  samples: Readonly<Record<string, string>>;
}

function Specimen({ face, isVariable, samples, style, title }: SpecimenProps) {
  const [{ ground, size, weight }, setLook] = useState(atFirst);
  // Merges into the latest look, so a change of size leaves weight and background as they are.
  const change = (next: Partial<typeof atFirst>) => setLook((look) => ({ ...look, ...next }));
  const names = Object.keys(samples);
  // What React renders into the paragraph. It changes only with a chosen sample, not with typing,
  // so that rendering does not disturb the text under the caret. `samples` must have at least one
  // entry.
  const [text, setText] = useState(samples[names[0]!]!);
  /** What the person has made of it. */
  const [typed, setTyped] = useState(text);
  /** Each choice puts its text there anew, whatever was typed. */
  const [turn, setTurn] = useState(0);
  // Sets all three together. `typed` decides which sample is marked as chosen: after an edit none
  // matches and none is marked, until the text equals a sample again.
  function show(name: string) {
    setText(samples[name]!);
    setTyped(samples[name]!);
    // `turn` is the paragraph's key. Choosing "Letters" again after editing it leaves `text` the
    // same, and React would keep the edited words; a new key makes a new paragraph.
    setTurn(turn + 1);
  }
  return (
    <ChromeIsland chrome={ground} className="flex min-w-0 flex-1 text-ink">
      <Sheet>
        <section
          aria-label="Font specimen"
          data-viewer-font
          data-font-ready
          className="mx-auto flex min-h-0 w-full max-w-[1100px] flex-1 flex-col px-16 pt-6 pb-3"
        >
          <p className="text-ink-3">Font preview</p>
          <h3 className="cut-wide flex items-baseline gap-2 text-title">
            {title}
            {style && <span className="rounded-pill bg-sunk px-2 text-tool font-normal text-ink-2">{style}</span>}
          </h3>
          <div className="grid min-h-0 flex-1 overflow-y-auto">
            <p
              contentEditable="plaintext-only"
              suppressContentEditableWarning
              role="textbox"
              aria-label="Sample"
              spellCheck={false}
              key={turn}
              onInput={({ currentTarget }) => setTyped(currentTarget.textContent)}
              className="m-auto max-w-full text-center leading-tight wrap-anywhere outline-none"
              style={{ fontFamily: face, fontSize: size, fontWeight: isVariable ? weight : undefined }}
            >
              {text}
            </p>
          </div>
          <div className="flex flex-none flex-wrap items-center gap-x-5 gap-y-2 pt-3">
            <Segmented
              label="Sample text"
              value={names.find((name) => samples[name] === typed)}
              options={names.map((value) => ({ value, label: value }))}
              onChange={show}
            />
            <Segmented
              label="Preview background"
              value={ground}
              options={[
                { value: 'paper', label: 'Light' },
                { value: 'night', label: 'Dark' },
              ]}
              onChange={(chosen) => change({ ground: chosen })}
            />
            <Button
              onClick={() => {
                // The look and the sample are separate states, so both are put back; `show` also
                // discards what was typed.
                setLook(atFirst);
                show(names[0]!);
              }}
            >
              Reset
            </Button>
            <span className="flex-1" />
            <Range
              label="Size"
              unit=" px"
              min={16}
              max={144}
              value={size}
              onChange={(next) => change({ size: next })}
            />
            {isVariable && (
              <Range label="Weight" min={100} max={900} value={weight} onChange={(next) => change({ weight: next })} />
            )}
          </div>
        </section>
      </Sheet>
    </ChromeIsland>
  );
}

interface RangeProps {
  label: string;
  unit?: string;
  min: number;
  max: number;
  value: number;
  onChange: (value: number) => void;
}

/**
 * A labelled slider with its value beside it. Preview and commit go to the same handler, so the
 * specimen follows while the slider is dragged.
 */
function Range({ label, max, min, onChange, unit = '', value }: RangeProps) {
  return (
    <span className="flex w-52 items-center gap-2">
      <span className="text-ink-3">{label}</span>
      <Slider
        label={`Font ${label.toLowerCase()}`}
        min={min}
        max={max}
        value={value}
        onPreview={onChange}
        onCommit={onChange}
      />
      <span className="figures w-12">
        {value}
        {unit}
      </span>
    </span>
  );
}
