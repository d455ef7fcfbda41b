/*
 * Lists the aspect ratios and carries out a choice in one of two ways. With a ready agent and at
 * least one element in the store, `ask` sends a written request; otherwise `resize` changes the
 * page and offers an undo. The format shown is worked out from the player's size and not held
 * here, so it changes once that size does.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { useState } from 'react';
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { sendOrTell } from '../../composer/send/sendRequest.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { noteError, track } from '../../frame/reports.ts';
import { aspectOf, ASPECTS, type Aspect } from '../../studio/edits/aspectEdits.ts';
import { useFilm, useFilmState, usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

/**
 * The keys also give the options and their order; the words are shown, and in lower case reported.
 */
const words: Record<Aspect, string> = { '16:9': 'Wide', '9:16': 'Tall', '1:1': 'Square', '4:5': 'Portrait' };
const options = (Object.keys(words) as Aspect[]).map((value) => ({ value, label: `${words[value]} ${value}` }));
const wordOf = (aspect: Aspect | 'other') => (aspect === 'other' ? aspect : words[aspect].toLowerCase());

/** Another format is another layout, and that is an agent's work. Without one, or with nothing to lay out, the app changes the size itself. */
export function FormatSelect({ onPicked }: { onPicked: () => void }) {
  const { path, edits, aspect: shape } = useFilm();
  const size = usePlayer((player) => player.size);
  const hasAgent = useAgentChoice((choice) => engineInUse(choice, path)?.state === 'ready');
  const byAgent = useStudio(({ elements }) => elements.length > 0) && hasAgent;
  const refused = useFilmState(({ locks }) => locks.refused !== null);
  const [busy, setBusy] = useState(false);
  const now = aspectOf(size);
  const report = (arm: string, from: Aspect | 'other', to: Aspect | 'other') =>
    track(`aspect_changed:${arm}:${wordOf(from)}:${wordOf(to)}`);

  // The menu closes before the request is sent, and only a request that went out is counted.
  async function ask(aspect: Aspect) {
    const { width, height } = ASPECTS[aspect];
    onPicked();
    const isSent = await sendOrTell({
      project: path,
      words: `Change the film's format to ${aspect} (${width} × ${height}). Lay every scene out anew for it, so that nothing is cut off or stretched, and keep words, times and movements.`,
    });
    if (isSent) report('agent', now, aspect);
  }

  async function resize(aspect: Aspect) {
    setBusy(true);
    // A failure is told here and leaves `change` undefined, so the lines below stop and the menu
    // stays open for another try.
    const change = await shape.change(FILM_PAGE, aspect).catch((failure: unknown) => {
      noteError(failure, 'format');
      edits.onNotice('Could not change the aspect ratio.', 'error');
    });
    setBusy(false);
    if (!change) return;
    report('toggle', now, aspect);
    onPicked();
    noticeChannel('editor').showNotice(`The film is ${wordOf(aspect)} now.`, 'info', {
      label: 'Undo',
      // `now` is still the format from before the change, so the undo reports the same two the
      // other way round, and only once the restore is saved.
      async run(dismiss) {
        dismiss();
        if ((await shape.restore(change)).status === 'saved') report('toggle', aspect, now);
      },
    });
  }

  return (
    <Select
      label="Format"
      value={now === 'other' ? `${size.width} × ${size.height}` : now}
      options={options}
      disabled={!byAgent && (busy || refused)}
      onChange={(chosen) => chosen !== now && void (byAgent ? ask : resize)(chosen as Aspect)}
    />
  );
}
