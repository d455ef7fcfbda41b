/*
 * Holds the view options in one popover, whose rows write to different places. Grid, rulers and
 * safe zone go straight to the `useGuides` store, and the preview quality goes to the player.
 * Motion blur is read from the page and written back to it, so its row waits for both. The format
 * row closes the popover through `onPicked`, which is why the open state is held here and not left
 * to the popover.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useEffect, useState, type ReactNode } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { PREVIEW_QUALITY_LEVELS, type QualityLevel } from '../../player/previewQuality.ts';
import { useFilm, useFilmState, usePlayer } from '../../studio/FilmContext.ts';
import { FormatSelect } from './FormatSelect.tsx';
import { isTall, SPACING, useGuides } from './guides.ts';
import { blurLevels, readBlurLevel, writeBlurLevel, type BlurLevel } from './motionBlur.ts';
import { safeZones, type SafeZoneId } from './safeZones.data.ts';

/** What helps to measure by, and how the film as a whole is shaped. */
export function GuidesMenu() {
  const [open, setOpen] = useState(false);
  const locked = useFilmState(({ locks }) => locks.writeLocked);
  // Stands after the hooks, which have to run in the same order at each render.
  if (locked) return null;
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      align="end"
      aria-label="View options"
      className="flex w-64 flex-col gap-2"
      trigger={
        <IconButton size="tool" label="Guides and format" className="in-[:fullscreen]:hidden">
          <Icon name="grid" size={15} />
        </IconButton>
      }
    >
      <GuideRows />
      <QualityRow />
      <i className="h-px bg-line" />
      <BlurRow />
      <Row name="Format">
        <FormatSelect onPicked={() => setOpen(false)} />
      </Row>
    </Popover>
  );
}

function GuideRows() {
  const { grid, rulers, spacing, zone } = useGuides();
  const film = usePlayer((player) => player.size);
  const tall = isTall(film);
  // A zone with `keep` is measured on a tall frame, so it is greyed out for other films. The
  // choice itself is not reset: it stays stored and shows again over a tall film.
  const options = Object.entries(safeZones).map(([value, known]) => ({
    value: value as SafeZoneId,
    label: known.label,
    disabled: 'keep' in known && !tall,
  }));
  return (
    <>
      <Checkbox checked={grid} onChange={(on) => useGuides.setState({ grid: on })}>
        Grid
      </Checkbox>
      <NumberField
        label="Grid spacing"
        unit=" px"
        value={spacing}
        {...SPACING}
        disabled={!grid}
        onCommit={(wanted) => useGuides.setState({ spacing: wanted })}
      />
      <Checkbox checked={rulers} onChange={(on) => useGuides.setState({ rulers: on })}>
        Rulers
      </Checkbox>
      <Row name="Safe zone">
        <Select
          label="Safe zone"
          value={zone}
          options={options}
          onChange={(chosen) => useGuides.setState({ zone: chosen })}
        />
      </Row>
      {tall && <p className="text-micro text-ink-3">Keep key content clear of shaded areas. Platform UI may vary.</p>}
    </>
  );
}

/**
 * A select holds texts, so each level is turned into one here and back into a number in `choose`.
 * `app` stands for no level at all.
 */
const qualities = [
  { value: 'app', label: 'Automatic' },
  ...PREVIEW_QUALITY_LEVELS.map(({ level, label }) => ({ value: String(level), label })),
];

/** How sharp the preview is. An export does not change with it, and all films share it. */
function QualityRow() {
  const { player } = useFilm();
  // The player has a quality in both cases; it is shown as a choice only if the person set it, and
  // otherwise the row says Automatic.
  const chosen = usePlayer(({ quality, qualityBy }) => (qualityBy === 'person' ? String(quality) : 'app'));
  const choose = (value: string) =>
    value === 'app' ? player.leaveQualityToApp() : player.setQuality(Number(value) as QualityLevel);
  return (
    <Row name="Preview quality">
      <Select label="Preview quality" value={chosen} options={qualities} onChange={choose} />
    </Row>
  );
}

function BlurRow() {
  const film = useFilm();
  // An open scene has a page of its own, and the setting is read from and written to that one.
  // Without a scene it is the film's page.
  const page = useFilmState(({ scene }) => scene?.path ?? FILM_PAGE);
  const locked = useFilmState(({ locks }) => locks.timelineLocked);
  // Null until the page has been read, and also if the page holds no film; the row is not drawn in
  // either case.
  const [level, setLevel] = useState<BlurLevel | null>(null);
  const [busy, setBusy] = useState(false);

  useEffect(() => {
    // Set by the cleanup when the page changes or the row goes away. An answer that comes after
    // that is dropped, or the level of the former page could replace that of the new one.
    let late = false;
    readBlurLevel(film, page).then(
      (known) => late || setLevel(known),
      (failure: unknown) =>
        late || film.edits.onNotice(failureSentence(failure, 'Could not read the motion blur setting.'), 'error'),
    );
    return () => {
      late = true;
    };
  }, [film, page]);

  async function change(next: BlurLevel) {
    setBusy(true);
    // The shown level follows the file: it changes only after the write succeeded, so a refused
    // write leaves the former one standing.
    if (await writeBlurLevel(film, page, next)) setLevel(next);
    setBusy(false);
  }

  if (level === null) return null;
  return (
    <Row name="Motion blur">
      <Select
        label="Motion blur"
        value={level}
        options={blurLevels}
        disabled={busy || locked}
        onChange={(next) => void change(next)}
      />
    </Row>
  );
}

function Row({ children, name }: { children: ReactNode; name: string }) {
  return (
    <div className="flex items-center justify-between gap-3">
      <span className="text-ink-2">{name}</span>
      {children}
    </div>
  );
}
