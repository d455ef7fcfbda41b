import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { TranscriptOptions, TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { useState } from 'react';
import { failureSentence } from '../frame/reports.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { languageName } from './scriptText.ts';

/** In which language a recording was heard. Another one has its words made anew. */
export function LanguageMenu({ project, rows }: { project: Folder; rows: readonly TranscriptRow[] }) {
  const { edits } = useFilm();
  const [options, setOptions] = useState<TranscriptOptions>();
  const row = rows.find(({ state }) => state === 'ready') ?? rows[0]!;
  async function run(work: () => Promise<{ kind: string; reason?: string }>) {
    try {
      const { kind, reason } = await work();
      if (kind === 'unavailable' && reason) edits.onNotice(reason);
    } catch (failure) {
      edits.onNotice(failureSentence(failure), 'error');
    }
  }
  return (
    <DropdownMenu
      aria-label="Language of the recording"
      align="end"
      className="max-h-80 overflow-y-auto"
      onOpenChange={(open) => {
        if (open) void desktop.transcripts.options(project, row.src).then(setOptions, () => setOptions(undefined));
      }}
      trigger={
        <button
          type="button"
          className="flex h-tool items-center gap-1 rounded-control px-2 text-tool text-ink-2 hover:bg-hover hover:text-ink"
        >
          {languageName(row.detectedLanguage ?? row.language) ?? 'Language'}
          <Icon name="chevronDown" size={12} />
        </button>
      }
    >
      {row.rewrittenWith && (
        <>
          <MenuItem onClick={() => void run(() => desktop.transcripts.undoRewrite(project, row.src))}>
            Bring the words from before back
          </MenuItem>
          <MenuSeparator />
        </>
      )}
      {options ? (
        <MenuRadioGroup
          value={options.choice.language}
          options={[
            { value: 'auto', label: 'Find out by itself' },
            ...options.languages.filter(({ id }) => id !== 'auto').map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChange={(language) => void run(() => desktop.transcripts.redo(project, row.src, { language }))}
        />
      ) : (
        <MenuItem disabled>No other language can be had now</MenuItem>
      )}
    </DropdownMenu>
  );
}
