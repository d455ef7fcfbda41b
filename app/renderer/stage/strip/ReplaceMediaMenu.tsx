/*
 * Lets a person search and pick a replacement from this project's files, the library, another
 * project or the computer. The scope, the query and a project that may be opened decide what
 * mentionModel is given, and its items are one list for pointer and keyboard alike. Picking a
 * project only opens it and shows its files in the same menu; any other pick ends in onChoose. The
 * field keeps the focus throughout, and the highlighted row is told to assistive technology by its
 * id.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { TypingOption } from '@vantora/kit/popups/TypingOption.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState, type KeyboardEvent } from 'react';
import { mentionKeys } from '../../composer/menus/menuKeys.ts';
import { useCursor } from '../../composer/menus/CaretMenu.tsx';
import { mentionModel, scopeWords } from '../../composer/mentions/mentionModel.ts';
import { MentionLine, MentionTile } from '../../composer/mentions/MentionOption.tsx';
import { libraryRow, mediaRow, type MentionRow } from '../../composer/mentions/mentionRows.ts';
import { ScopeChip } from '../../composer/mentions/ScopeChip.tsx';
import { systemWords } from '../../frame/platform.ts';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import type { ReplaceChoice, ReplaceOptions } from '../../studio/edits/mediaReplace.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import { useOtherMedia } from './useOtherMedia.ts';

interface ReplaceMediaMenuProps {
  kind: 'image' | 'video';
  options: ReplaceOptions;
  /**
   * A choice is 'disk' for the computer, a bare path for a file of this film, or an object for the
   * library or another project. The duration goes along for listed media and is null where it is
   * not known.
   */
  onChoose: (choice: ReplaceChoice, info?: Pick<ListedMedia, 'durationSeconds'>) => void;
}

type Scope = 'media' | 'projects';

const scopes: Scope[] = ['media', 'projects'];
/**
 * Has to agree with the grid-cols-3 class of the list, or the arrow keys would move to another
 * tile than the one seen above or below.
 */
const COLUMNS = 3;
/**
 * Given to the model as its foot. The drawing counts on it being the last item, after all the
 * rows, and it is the only row of kind 'action'.
 */
const mac: MentionRow = {
  kind: 'action',
  action: 'mac',
  name: `Choose a file from your ${systemWords.computer}`,
  trailing: '',
};

/** Pictures or videos of this project, of the library, of other projects and of the computer. */
export function ReplaceMediaMenu({ kind, options, onChoose }: ReplaceMediaMenuProps) {
  const film = useFilm();
  const { projects } = useRecentProjects();
  const { library, opened, notice, openProject, leaveProject } = useOtherMedia(kind);
  // Scope and query are kept in one state, so that a change of both is a single step.
  const [{ scope, query }, setShown] = useState<{ scope: Scope; query: string }>({ scope: 'media', query: '' });
  // Tiles find their files through the opened project when there is one, else through this film.
  const place = { project: opened?.project ?? film, fileAddress: useFileAddress(opened?.project.id ?? film.id) };

  const files = opened ? opened.files : options.files;
  // This film is left out because its files are listed already, and so are projects whose folder
  // is gone.
  const others = projects.filter(({ id, folderGone }) => id !== film.id && !folderGone);
  // Inside an opened project only its own files are offered, without the library and without
  // further projects.
  const { groups, items, isLive } = mentionModel(
    {
      recent: [],
      media: [...files.map(mediaRow), ...(opened ? [] : library.map(libraryRow))],
      projects: opened ? [] : others.map(projectRow),
    },
    { scope, query, home: false, foot: mac },
  );
  const rows = groups[0]?.list ?? [];
  // The place of the file in use now, or -1 when it is not listed. It can serve as a row index
  // because the files come before the library rows.
  const first = opened ? -1 : files.findIndex(({ path }) => path === options.current);
  const cursor = useCursor(`${scope}:${opened?.project.id}:${query}`, items.length);
  // Until the cursor is moved or something is typed, the highlight rests on the file in use: the
  // fifth file gives 4, and -1 becomes 0. Afterwards, and in the projects scope, the cursor
  // decides.
  const index = cursor.moved || query || scope !== 'media' ? cursor.index : Math.max(0, first);

  function pick(chosen: number) {
    const row = items[chosen];
    // The index may point at nothing when the list has become shorter.
    if (row === undefined) return;
    if (row.kind === 'action') return onChoose('disk');
    if (!('reference' in row)) throw new Error('Replace media offered a non-media reference');
    const { reference } = row;
    // A project is not a choice in itself. The rows were built from others, so the path is found
    // there. The query is emptied because it was a search for the project, not for a file in it.
    if (reference.t === 'project') {
      openProject(others.find(({ path }) => path === reference.path)!);
      return setShown({ scope: 'media', query: '' });
    }
    if (reference.t === 'library')
      return onChoose({ kind: 'library', sha: reference.sha }, { durationSeconds: reference.seconds ?? null });
    if (reference.t !== 'file') throw new Error('Replace media offered a non-media reference');
    const path = reference.path;
    // A file of another project needs that project's folder before it: /films/a and media/b.png
    // give /films/a/media/b.png. A file of this film goes out as its bare path.
    onChoose(opened ? { kind: 'project', path: `${opened.project.path}/${path}` } : path, {
      durationSeconds: reference.seconds ?? null,
    });
  }

  // Returns to the list of projects with an empty query, from the button as well as from
  // Backspace.
  function back() {
    leaveProject();
    setShown({ scope: 'projects', query: '' });
  }

  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing, Enter and the arrows belong to it and must not pick or
    // move anything here.
    if (event.nativeEvent.isComposing) return;
    // Only with an empty query, as Backspace otherwise deletes a letter.
    if (event.key === 'Backspace' && query === '' && opened) return back();
    const columns = scope === 'media' ? COLUMNS : 1;
    // In an opened project the only scope given is the present one, so the keys cannot leave the
    // project by changing the scope.
    const answer = mentionKeys(event, {
      index,
      count: items.length,
      columns,
      scope,
      scopes: opened ? [scope] : scopes,
    });
    // Escape is the panel's own.
    if (!answer || 'close' in answer) return;
    // Only keys that were answered are stopped, so that they neither move the caret nor reach the
    // panel; the rest go on to the field as usual.
    event.preventDefault();
    event.stopPropagation();
    if ('pick' in answer) pick(answer.pick);
    else if ('scope' in answer) setShown({ scope: answer.scope, query });
    else cursor.moveTo(answer.index);
  }

  // The number counts within items, not within the drawn rows, so the rows and the foot share one
  // highlight and one way of picking.
  const option = (at: number) => ({
    id: cursor.rowId(at),
    highlighted: at === index,
    onHighlight: () => cursor.moveTo(at),
    onPick: () => pick(at),
  });
  const Option = scope === 'media' ? MentionTile : MentionLine;
  return (
    <div data-replace-menu className="flex max-h-[min(380px,60vh)] w-[440px] max-w-[calc(100vw-16px)] flex-col p-1">
      {opened && (
        <Button
          size="tool"
          title={opened.project.name}
          icon={<Icon name="chevronLeft" size={13} />}
          className="max-w-full self-start"
          onClick={back}
        >
          <span className="truncate">Projects / {opened.project.name}</span>
        </Button>
      )}
      <Field
        autoFocus
        role="combobox"
        aria-expanded
        aria-controls="replace-media-list"
        aria-activedescendant={items.length > 0 ? cursor.rowId(index) : undefined}
        aria-label="Search media and projects"
        placeholder="Search media and projects"
        icon={<Icon name="search" size={15} />}
        className="flex-none p-1"
        value={query}
        onChange={({ currentTarget }) => setShown({ scope, query: currentTarget.value })}
        onKeyDown={onKeyDown}
      />
      {!opened && (
        <div className="flex flex-none items-center gap-0.5 px-1 pb-1">
          {scopes.map((one) => (
            <ScopeChip key={one} on={one === scope} off={!isLive(one)} onPress={() => setShown({ scope: one, query })}>
              {scopeWords[one].tab}
            </ScopeChip>
          ))}
        </div>
      )}
      <div id="replace-media-list" role="listbox" aria-label="Replace media" className="flex min-h-0 flex-col">
        <div className={`min-h-0 overflow-y-auto overscroll-contain ${scope === 'media' ? 'grid grid-cols-3' : ''}`}>
          {rows.map((row, at) => (
            <Option key={at} row={row} query={query.trim()} place={place} {...option(at)} />
          ))}
          {rows.length === 0 && !notice && (
            <p role="status" className="col-span-full p-2 text-ink-2">
              {query ? `Nothing called “${query}” here.` : scopeWords[scope].empty}
            </p>
          )}
          {notice && scope === 'media' && (
            <p role="status" className="col-span-full p-2 text-ink-3">
              {notice}
            </p>
          )}
        </div>
        <div className="mt-1 flex-none border-t border-line pt-1">
          <TypingOption {...option(items.length - 1)}>
            <Icon name="upload" />
            {mac.name}
          </TypingOption>
        </div>
      </div>
    </div>
  );
}

/**
 * The path is what tells projects apart: pick looks the project up by it once the row is chosen.
 */
const projectRow = ({ name, path }: RecentProject): MentionRow => ({
  kind: 'project',
  name,
  trailing: '',
  reference: { t: 'project', path, name },
});
