import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { extensionsOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useRef, useState, type DragEvent } from 'react';
import { VirtualList } from '../../frame/VirtualList.tsx';
import { CaptionShelf } from './CaptionShelf.tsx';
import { LibraryShelf } from './LibraryShelf.tsx';
import { shelfGrid, shelfRow } from './shelfGrid.ts';
import { ShelfTile } from './ShelfTile.tsx';
import { useShelf } from './useShelf.ts';

/** By their endings: systems do not know the kind of every camera's files. */
const mediaFiles = extensionsOf('video', 'audio', 'image', 'font')
  .map((ending) => `.${ending}`)
  .join();

/** The project's own files, as pictures. Files dropped anywhere on it come into the project. */
export function MediaShelf({ project, onFold }: { project: RecentProject; onFold: () => void }) {
  const shelf = useShelf(project);
  const picker = useRef<HTMLInputElement>(null);
  const [search, setSearch] = useState<string | null>(null);
  const [over, setOver] = useState(false);
  const [section, setSection] = useState<'media' | 'captions'>('media');
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const wanted = search?.trim().toLowerCase() ?? '';
  const items = shelf.items?.filter(({ name }) => name.toLowerCase().includes(wanted));
  const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');

  return (
    <section
      aria-label="Media"
      className="relative flex min-h-0 min-w-0 flex-1 flex-col overflow-hidden rounded-panel data-over:bg-hover"
      data-over={over ? '' : undefined}
      onDragOver={(event) => {
        if (!carriesFiles(event)) return;
        event.preventDefault();
        setOver(true);
      }}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
      }}
      onDrop={(event) => {
        setOver(false);
        if (!carriesFiles(event)) return;
        event.preventDefault();
        shelf.add([...event.dataTransfer.files]);
      }}
    >
      <div className="flex h-[34px] flex-none items-center pr-2 pl-2.5 text-tool">
        <TabList label="Beside the film" value={section} onChange={setSection} className="flex-1">
          <Tab value="media">Media</Tab>
          <Tab value="captions">Captions</Tab>
        </TabList>
        <IconButton size="tool" data-folds="media" label="Hide media" onClick={onFold}>
          <Icon name="sidebar" className="flex-none -scale-x-100" />
        </IconButton>
      </div>
      {section === 'captions' ? (
        <CaptionShelf project={project} media={shelf.items ?? []} />
      ) : (
        <>
          <div className="flex h-9 flex-none items-center gap-px pr-2 pl-2.5">
            <Button
              kind="line"
              size="tool"
              icon={<Icon name="plus" size={14} />}
              busy={shelf.importing}
              onClick={() => picker.current!.click()}
            >
              {shelf.importing ? 'Importing' : 'Import'}
            </Button>
            <span className="flex-1" />
            <IconButton
              size="tool"
              label="Search media"
              on={search !== null}
              onClick={() => setSearch(search === null ? '' : null)}
            >
              <Icon name="search" size={15} />
            </IconButton>
            <input
              ref={picker}
              type="file"
              multiple
              hidden
              accept={mediaFiles}
              onChange={({ currentTarget }) => {
                shelf.add([...(currentTarget.files ?? [])]);
                // The same file can be chosen again.
                currentTarget.value = '';
              }}
            />
          </div>
          {search !== null && (
            <Field
              autoFocus
              size="tool"
              aria-label="Search media"
              placeholder="Search media"
              value={search}
              onChange={(event) => setSearch(event.currentTarget.value)}
              onKeyDown={({ key }) => key === 'Escape' && setSearch(null)}
              className="mx-2.5 mb-1.5 flex-none"
            />
          )}
          {shelf.note && <p className="px-3 pb-1.5 text-tool text-ink-2">{shelf.note}</p>}
          {shelf.error && (
            <p role="alert" className="px-3 pb-1.5 text-tool text-failed">
              {shelf.error}
            </p>
          )}
          <div ref={setScroller} className="min-h-0 flex-1 overflow-y-auto pr-3 pb-2 pl-2.5">
            {items?.length === 0 ? (
              <EmptyPlace title={wanted ? 'Nothing by that name' : 'No media yet'} className="mt-1">
                {wanted ? 'Try another word.' : 'Drop pictures, videos or sounds here.'}
              </EmptyPlace>
            ) : (
              <VirtualList
                items={items ?? []}
                keyOf={({ path }) => path}
                scroller={scroller}
                rowHeight={shelfRow}
                className={shelfGrid}
              >
                {(item) => (
                  <ShelfTile
                    item={item}
                    projectId={project.id}
                    projectPath={project.path}
                    arrived={shelf.arrived.includes(item.path)}
                  />
                )}
              </VirtualList>
            )}
            {shelf.items && (
              <LibraryShelf own={shelf.items} wanted={wanted} scroller={scroller} onUse={shelf.addFromLibrary} />
            )}
          </div>
        </>
      )}
    </section>
  );
}
