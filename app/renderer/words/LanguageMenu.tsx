/*
 * Shows in which language a recording was heard, has its words made anew, and brings the earlier
 * ones back. Opening the menu settles which recording is meant and loads its options; until they
 * arrive no languages are listed and transcribing again is disabled. Refusals and failures come
 * back to the person as notices.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { TranscriptOptions, TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { useState } from 'react';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence, noteError } from '../frame/reports.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { pathOfFile } from '../studio/frameToken.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { languageName } from './scriptText.ts';

/**
 * In which language a recording was heard: of several the one that plays now. Another language has its words made anew.
 */
export function LanguageMenu({ project, rows }: { project: Folder; rows: readonly TranscriptRow[] }) {
  const { edits, player } = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  const [meant, setMeant] = useState<ProjectPath>();
  const [options, setOptions] = useState<TranscriptOptions>();
  // The recording the menu was opened for, else the first that is ready, else the first of all.
  // The list must not be empty, since everything below reads from this row.
  const row = rows.find(({ src }) => src === meant) ?? rows.find(({ state }) => state === 'ready') ?? rows[0]!;
  const name = row.src.split('/').at(-1)!;
  // The film's lock goes before the recording's own reason, so it is the one told when both hold.
  const blocked = refused ?? (row.unreadable && (row.reason ?? null)) ?? null;
  // A refusal arrives as an answer, a failed call as an exception; both end in a notice, the
  // second marked as an error.
  async function bringBack() {
    try {
      const answer = await desktop.transcripts.undoRewrite(project, row.src);
      if (answer.kind === 'unavailable') edits.onNotice(answer.reason);
    } catch (failure) {
      edits.onNotice(failureSentence(failure), 'error');
    }
  }
  async function redo(language: string): Promise<void> {
    // A failed call is given the shape of a refusal, so that one notice with a retry serves both.
    const answer = await desktop.transcripts.redo(project, row.src, { language }).catch((failure: unknown) => {
      noteError(failure, 'script');
      return {
        kind: 'unavailable' as const,
        reason: 'Could not redo the script. Your current words are safe. Try again.',
      };
    });
    if (answer.kind === 'queued') return;
    noticeChannel('editor').showNotice(answer.reason, 'error', {
      label: 'Try again',
      // The old notice goes before the new attempt, which may show another. The retry keeps its
      // recording, even if the menu has turned to a different one since.
      run(dismiss) {
        dismiss();
        void redo(language);
      },
    });
  }
  function open() {
    const played = playedAt(player.playhead.time());
    // If several recordings play at once, the first in the order of the rows is taken; if none
    // does, the present row stays.
    const now = rows.find(({ src }) => played.includes(src)) ?? row;
    setMeant(now.src);
    // Cleared before the request, so that the languages of the recording opened before are not
    // offered while these load.
    setOptions(undefined);
    desktop.transcripts.options(project, now.src).then(setOptions, (failure: unknown) => {
      noteError(failure, 'script');
      edits.onNotice('Could not load the spoken language. Close and reopen Script to try again.', 'error');
    });
  }
  const heard = languageName(row.detectedLanguage);
  // Choosing the language of the last rewrite again does nothing. A row that was never rewritten
  // has none, so there each choice counts.
  const choose = (language: string) => language !== row.rewrittenWith?.language && void redo(language);
  // True gives the common languages listed beside Auto-detect, false those under More languages; a
  // language without the mark counts as not common.
  const radios = (isCommon: boolean) =>
    (options?.languages ?? [])
      .filter(({ common = false }) => common === isCommon)
      .map(({ id, name }) => ({ value: id, label: name, disabled: blocked !== null }));
  const automatic = (
    <span>
      Auto-detect
      <span className="block pb-1 text-ink-3">
        {heard ? `Heard ${heard} in this video` : 'Hears which language is spoken'}
      </span>
    </span>
  );
  const languages = options && (
    <>
      <MenuRadioGroup
        value={options.choice.language}
        options={[{ value: 'auto', label: automatic, disabled: blocked !== null }, ...radios(true)]}
        onChange={choose}
      />
      <MenuRadioGroup
        label="More languages"
        value={options.choice.language}
        options={radios(false)}
        onChange={choose}
      />
    </>
  );
  // What was heard goes before the language the row states. With neither, the button says Auto.
  const known = heard ?? languageName(row.language);
  return (
    <DropdownMenu
      aria-label="Language spoken"
      align="end"
      className="max-h-80 overflow-y-auto"
      onOpenChange={(isOpen) => isOpen && open()}
      trigger={
        <button
          type="button"
          aria-label={`Language spoken: ${known ?? 'Auto-detect'}`}
          className="flex h-tool min-w-0 items-center gap-1 rounded-control px-2 text-tool text-ink-2 hover:bg-hover hover:text-ink"
        >
          <span className="truncate">{known ?? 'Auto'}</span>
          <Icon name="chevronDown" size={12} />
        </button>
      }
    >
      {row.rewrittenWith && (
        <MenuItem blocked={refused} onClick={() => void bringBack()}>
          Bring the words from before back
        </MenuItem>
      )}
      <MenuItem disabled={!options} blocked={blocked} onClick={() => void redo(options!.choice.language)}>
        Transcribe again
      </MenuItem>
      <MenuSeparator />
      {rows.length > 1 ? <MenuGroup label={name}>{languages}</MenuGroup> : languages}
    </DropdownMenu>
  );
}

/**
 * The start counts, the end does not: an element from 2 s that lasts 3 s plays at 2 but no longer
 * at 5. Where one ends as the next begins, only the later one is found.
 */
const playedAt = (time: Seconds): (ProjectPath | undefined)[] =>
  useStudio
    .getState()
    .elements.filter(({ duration, src, start }) => src && time >= start && time < start + duration)
    .map(({ src = '' }) => pathOfFile(src));
