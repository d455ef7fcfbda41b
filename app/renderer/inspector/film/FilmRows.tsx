/*
 * Shows the rows that concern the film as a whole: its format, the colour behind it, its look and
 * its variables. The colour is read from the running player and its row stays away until one has
 * come; the look row appears only when the shown page declares looks to choose from. Both write
 * through the edits of the film context and are disabled while the locks refuse changes.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { useEffect, useRef, useState } from 'react';
import { track } from '../../frame/reports.ts';
import { FormatSelect } from '../../stage/guides/FormatSelect.tsx';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { FlatColor } from '../rows/FlatColor.tsx';
import { useShownPage, useVariables } from '../variables/useVariables.ts';
import { VariablesSection } from '../variables/VariablesSection.tsx';

const ROOT = `[${names.compositionId}]`;
/** The wheel tells every step of the hand; one step of the history is enough. Milliseconds. */
const REST = 400;

/** What is true of the whole film. */
export function FilmRows() {
  return (
    <div className="mb-3 flex flex-col gap-[7px]">
      <div>
        <PropertyRow name="Frame" own>
          <FormatSelect onPicked={() => {}} />
        </PropertyRow>
        <Behind />
        <LookSelect />
      </div>
      <VariablesSection />
    </div>
  );
}

/** What a look brings with it. A value that is tried out for one of these would hide the look that was chosen. */
const OF_LOOK = new Set(['look', 'type', 'accent']);

/** For a film that comes in several looks. */
function LookSelect() {
  const { edits, player, store } = useFilm();
  const refused = useFilmState(({ locks }) => locks.refused);
  const tried = useFilmState(({ triedVariables }) => triedVariables);
  const [busy, setBusy] = useState(false);
  const found = useVariables(useShownPage());
  const offered = found?.declarations.find(({ id, type }) => id === 'look' && type === 'enum');
  // Covers a page without variables, one without a look and a look with no options. It has to
  // stand below the hooks, which React needs in the same order at every render.
  if (!offered?.options?.length) return null;

  async function choose(look: string) {
    setBusy(true);
    // `finally` frees the select again even when the write throws.
    const { status } = await edits.onSetLook(look).finally(() => setBusy(false));
    // Without a saved look the values being tried out stay as they are.
    if (status !== 'saved') return;
    track('caption_look_changed');
    const others = Object.entries(tried).filter(([id]) => !OF_LOOK.has(id));
    // Equal counts mean that nothing was filtered out, so neither the player nor the store is
    // touched.
    if (others.length === Object.keys(tried).length) return;
    player.cue(player.playhead.time());
    store.setState({ triedVariables: Object.fromEntries(others) });
  }

  return (
    <PropertyRow name="Look" own>
      <Select
        label="Look"
        value={String(tried.look ?? offered.default)}
        options={offered.options}
        disabled={busy || refused !== null}
        onChange={(look) => void choose(look)}
      />
    </PropertyRow>
  );
}

function Behind() {
  const { player, picture, edits } = useFilm();
  const refused = useFilmState(({ locks }) => locks.refused);
  const page = useShownPage();
  const [color, setColor] = useState<string | null>(null);
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => {
    // Belongs to one run of the effect: an answer that comes after the page has changed or the row
    // is gone must not set the colour.
    let late = false;
    async function read() {
      // Asked for anew at each read. With no link or no matching root there are no styles, and the
      // colour stays as it was.
      const link = player.link();
      // A scene that is shown alone lies in the film's own root.
      const root = (await link?.request('query', ROOT))?.matches.find(({ source }) => source === page);
      const styles = root && (await link?.request('computed-styles', root.handle, ['background-color']));
      if (!late && styles) setColor(styles['background-color'] ?? null);
    }
    void read();
    // The colour is read again whenever the picture is shown or the player gets ready, as it may
    // be another one by then.
    const stops = [picture.onShown(() => void read()), player.on('ready', () => void read())];
    return () => {
      late = true;
      stops.forEach((stop) => stop());
    };
  }, [page, player, picture]);
  if (color === null) return null;

  function write(chosen: string) {
    // The field follows the hand at once, without waiting for the write.
    setColor(chosen);
    // Each new colour drops the write still waiting: three colours picked 100 ms apart give one
    // commit, with the last of them, 400 ms after it.
    clearTimeout(resting.current);
    const film = { selector: ROOT, selectorIndex: 0, sourceFile: page, label: 'the film' };
    const change = { type: 'inline-style', property: 'background-color', value: chosen } as const;
    resting.current = setTimeout(() => void edits.handleDomAttributesCommit(film, [change]), REST);
  }
  return <FlatColor label="Behind" value={color} own disabled={refused !== null} onChange={write} />;
}
