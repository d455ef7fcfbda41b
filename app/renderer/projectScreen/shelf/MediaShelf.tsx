/*
 * Draws the side panel of a project: a row of tabs, a button that hides the panel, and the one
 * section that is chosen. The chosen section lives in the shared `useShelfSection` store, which
 * the tabs and a drop both write. The project's files come from one `useShelf` call here and are
 * handed to the captions and the media list. Files dropped on the panel go to that same shelf,
 * whichever section was open.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState, type DragEvent } from 'react';
import { track } from '../../frame/reports.ts';
import { homeFeed } from '../../home/feed/homeFeed.ts';
import { useShelfSection } from '../../studio/layout/shelfSection.ts';
import { CaptionShelf } from './CaptionShelf.tsx';
import { CatalogueShelf } from './catalogue/CatalogueShelf.tsx';
import { IdeaShelf } from './IdeaShelf.tsx';
import { LayerShelf } from './LayerShelf.tsx';
import { ShelfBody } from './ShelfBody.tsx';
import { useShelf } from './useShelf.ts';

/** There is room for the name of one. */
const sections = [
  { id: 'media', label: 'Media', icon: 'image' },
  { id: 'captions', label: 'Captions', icon: 'captions' },
  { id: 'inspirations', label: 'Ideas', icon: 'bookmark' },
  { id: 'catalogue', label: 'Catalogue', icon: 'catalog' },
  { id: 'layers', label: 'Layers', icon: 'layers' },
] as const;

/** The project's own files, as pictures. Files dropped anywhere on it come into the project. */
export function MediaShelf({ project, onFold }: { project: RecentProject; onFold: () => void }) {
  const shelf = useShelf(project);
  const [over, setOver] = useState(false);
  const hasIdeas = homeFeed.useIsThere();
  const chosen = useShelfSection((state) => state.section);
  // The store can hold 'inspirations' while there is no ideas feed. Then the media list is drawn,
  // but the store is left as it is, so the choice counts again once the feed is there.
  const section = chosen === 'inspirations' && !hasIdeas ? 'media' : chosen;
  // Until the drop, the browser tells only the types of what is carried, not the files, so the
  // type is all there is to go by.
  const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');

  return (
    <section
      aria-label="Media"
      className="relative flex min-h-0 min-w-0 flex-1 flex-col overflow-hidden rounded-panel data-over:bg-hover"
      data-over={over ? '' : undefined}
      onDragOver={(event) => {
        if (!carriesFiles(event)) return;
        // Without this the browser refuses a drop here.
        event.preventDefault();
        setOver(true);
      }}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        // Leaving also fires when the pointer moves onto a child, which is still inside. Out of
        // the window `relatedTarget` is null, `contains(null)` is false, and the mark goes.
        if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
      }}
      onDrop={(event) => {
        // Comes before the check, so the mark goes after whatever kind of drop.
        setOver(false);
        if (!carriesFiles(event)) return;
        event.preventDefault();
        // The files land in the media list, so that section is opened before they are handed over.
        useShelfSection.setState({ section: 'media' });
        shelf.drop(event.dataTransfer);
      }}
    >
      <div className="flex h-[34px] flex-none items-center pr-2 pl-2.5 text-tool">
        <TabList
          label="Beside the film"
          value={section}
          onChange={(next) => {
            track(`media_section:${next}`);
            useShelfSection.setState({ section: next });
          }}
          className="flex-1"
        >
          {sections
            .filter(({ id }) => id !== 'inspirations' || hasIdeas)
            .map(({ icon, id, label }) => (
              <Tab key={id} value={id} {...(section !== id && { 'aria-label': label, title: label })}>
                {section !== id ? <Icon name={icon} size={15} /> : label}
              </Tab>
            ))}
        </TabList>
        <IconButton size="tool" data-folds="media" label="Hide media" onClick={onFold}>
          <Icon name="sidebar" className="flex-none -scale-x-100" />
        </IconButton>
      </div>
      {section === 'captions' ? (
        <CaptionShelf project={project} media={shelf.items ?? []} />
      ) : section === 'inspirations' ? (
        <IdeaShelf key={project.path} project={project.path} />
      ) : section === 'catalogue' ? (
        <CatalogueShelf key={project.path} project={project.path} />
      ) : section === 'layers' ? (
        <LayerShelf />
      ) : (
        <ShelfBody key={project.path} project={project} shelf={shelf} />
      )}
    </section>
  );
}
