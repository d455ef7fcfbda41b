/*
 * Shows the dialog for importing found projects, converting Remotion ones, or choosing a folder by
 * hand. Whether it is open is kept in the found store, so the sidebar row and the conversion code
 * can change it too. ImportView joins the store's search results with the recent list into rows,
 * narrows them by the typed text and passes them to FoundTable, while the Remotion projects go to
 * ConvertList unfiltered. NothingFound appears when there is neither a row nor a Remotion project.
 * GuardedFolders stands below the lists and can start a further search, whose answer comes back
 * through the same store.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useMemo, useState } from 'react';
import { useNotices } from '../../frame/notices/noticeStore.ts';
import { systemWords } from '../../frame/platform.ts';
import { importFolder } from '../../frame/project/newProject.ts';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { ConvertList } from './ConvertList.tsx';
import { importedAs, importFound, searchPersonalFolders, useNotImported } from './foundProjects.ts';
import { useFound } from './foundStore.ts';
import { FoundTable } from './FoundTable.tsx';

/** The projects on this computer that are not in the list, to be brought in one by one or together. */
export function ImportDialog() {
  const isOpen = useFound((found) => found.isOpen);
  return (
    <Dialog
      open={isOpen}
      onOpenChange={(open) => useFound.setState({ isOpen: open })}
      title="Import projects"
      description={`Projects stay where they are on your ${systemWords.computer}; Vantora adds them to your list.`}
      className="flex max-h-[min(640px,100%)] w-[660px] flex-col"
    >
      <ImportView />
    </Dialog>
  );
}

function ImportView() {
  const { projects } = useRecentProjects();
  const { showNotice } = useNotices('sessions');
  const outside = useNotImported();
  const seen = useFound((found) => found.seen);
  const landing = useFound((found) => found.landing);
  // The fallback stands outside the selector: an empty array made inside it would be a new value
  // at each read, and zustand compares what a selector returns by identity.
  const foreign = useFound((found) => found.search?.remotion) ?? [];
  const [query, setQuery] = useState('');
  // Empty words are contained in every text, so an untouched or blank field leaves all rows shown.
  const words = query.trim().toLowerCase();

  // What was imported keeps its row, and is opened from there.
  const rows = useMemo(() => {
    // Compared by identity, which works because a search answer puts the same objects into both
    // `search` and `seen`.
    const waiting = new Set(outside);
    // The rows follow the order of the `seen` map, where a folder that is found again keeps its
    // first place, so rows do not jump when another answer arrives. A folder that has left the
    // latest search, and is neither landing nor in the list, loses its row.
    return [...seen.values()].filter(
      (one) => waiting.has(one) || landing.includes(one.sourcePath) || importedAs(projects, one.sourcePath),
    );
  }, [landing, outside, projects, seen]);
  // The line break keeps a query from matching across the two texts: "reel ho" does not find the
  // name "reel" in the place "home".
  const shown = rows.filter(({ name, shown: place }) => `${name}\n${place}`.toLowerCase().includes(words));
  // Leaves out rows that are landing or already imported: with five rows shown and two of them
  // imported, the button says "Import 3".
  const shownOutside = outside.filter((one) => shown.includes(one));

  return (
    <>
      {rows.length > 0 && (
        <div className="mt-4 mb-1 flex items-center gap-3">
          <SearchField
            aria-label="Search found projects"
            placeholder="Search"
            value={query}
            onSearch={setQuery}
            className="w-56"
          />
          <span className="figures text-tool text-ink-3">
            {words ? `${shown.length} of ${rows.length}` : rows.length}
          </span>
          {words && shownOutside.length > 1 && (
            <Button
              kind="line"
              className="ml-auto"
              onClick={() => void importFound(shownOutside.map(({ sourcePath }) => sourcePath))}
            >
              Import {shownOutside.length}
            </Button>
          )}
        </div>
      )}
      <div className="-mx-2 min-h-0 flex-1 overflow-y-auto px-2">
        {rows.length > 0 ? <FoundTable rows={shown} query={query.trim()} /> : foreign.length === 0 && <NothingFound />}
        <ConvertList projects={foreign} />
      </div>
      <GuardedFolders />
      <div className="mt-4 flex items-end justify-between gap-6">
        <p className="text-tool text-ink-3">
          A project folder has index.html beside vantora.json, meta.json or project.json; the desktop app makes one, and
          so does the command-line tool with <code>vantora init</code>. A folder that holds several projects works too:
          each one is added. Videos, images and audio on their own start a new project instead.
        </p>
        <Button kind="line" size="home" onClick={() => void importFolder((why) => showNotice(why, 'error'))}>
          Choose a folder…
        </Button>
      </div>
    </>
  );
}

function NothingFound() {
  const { failed, search } = useFound();
  const { computer } = systemWords;
  // Checked first because `search` may still hold an earlier answer after a later search has
  // failed.
  if (failed) {
    return (
      <p role="alert" className="py-6 text-failed">
        Vantora could not look for projects. Choose their folder below.
      </p>
    );
  }
  // Null means that no answer has come yet, which reads the same to the person as a search under
  // way.
  if (!search || search.looking) return <p className="py-6 text-ink-2">Looking on your {computer}…</p>;
  // While some folders have not been looked into, the absence of projects is not certain, hence
  // "yet". GuardedFolders names those folders further down.
  if (search.unsearched.length + search.refused.length > 0)
    return <p className="py-6 text-ink-2">No projects found yet</p>;
  return (
    <div className="py-6">
      <p>No other projects on your {computer}</p>
      <p className="text-ink-2">Have one somewhere else? Choose its folder, or drop it on the sidebar.</p>
    </div>
  );
}

/**
 * Joins names as an English list: Desktop, Documents and Downloads become "Desktop, Documents, and
 * Downloads". An empty list gives empty text, which hides its paragraph below.
 */
const places = new Intl.ListFormat('en', { type: 'conjunction' });

/** Places that the system guards: it asks the person, who may have said no. */
function GuardedFolders() {
  const search = useFound((found) => found.search);
  const [isAsking, setAsking] = useState(false);
  const { folderAccess, system } = systemWords;
  const unsearched = places.format(search?.unsearched ?? []);
  const refused = places.format(search?.refused ?? []);
  return (
    <>
      {unsearched && (
        <p className="mt-3 flex items-center justify-between gap-3 text-tool text-ink-2">
          {system} asks before Vantora looks in {unsearched}.
          <Button
            kind="line"
            busy={isAsking}
            onClick={() => {
              setAsking(true);
              // A failed search is caught on the way and recorded as `failed` in the store, so
              // here only the busy state has to be ended, whichever way it went.
              void searchPersonalFolders().finally(() => setAsking(false));
            }}
          >
            Look in {unsearched}
          </Button>
        </p>
      )}
      {refused && (
        <p className="mt-3 text-tool text-ink-2">
          {system} did not let Vantora look in {refused}. {folderAccess}
        </p>
      )}
    </>
  );
}
