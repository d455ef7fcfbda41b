/*
 * Draws the project lists that come from the cloud store: one section for each workspace and one
 * for what others share. The place decides which sections appear, and the query narrows each by
 * title. Under 'all' the sections stand headed below other projects and vanish when they add
 * nothing; under 'cloud' or 'shared' they stay and say why they are empty. Nothing is fetched on
 * drawing: the lists come from the shared store, and only the Try again buttons start a new
 * reading.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { Count } from '@vantora/kit/marks/Count.tsx';
import type { CloudWorkspace } from '@vantora/studio-contracts/sync/cloudProjects.ts';
import type { ReactNode } from 'react';
import { CloudProjectCard } from './CloudProjectCard.tsx';
import { readCloud, useCloud, useHasCloud } from './cloudStore.ts';
import { found, matches, type Place } from './places.ts';
import { SharedProjectCard } from './SharedProjectCard.tsx';

interface CloudPlaceListProps {
  place: Place;
  /**
   * As typed; it is trimmed where it is matched or quoted.
   */
  query: string;
  layout: 'grid' | 'list';
}

/** What lies in the cloud, below or instead of the projects on this computer. */
export function CloudPlaceList({ layout, place, query }: CloudPlaceListProps) {
  const list = useCloud((cloud) => cloud.list);
  const hasCloud = useHasCloud();
  // Signed out, or with the cloud hidden, even the shared projects stay away.
  if (!hasCloud || place === 'here') return null;
  // Before the first successful reading there is no list, so no workspace section appears, while
  // the shared section goes by its own state.
  const workspaces = list?.at === 'listed' ? list.workspaces : [];
  const isHeaded = place === 'all';
  return (
    <>
      {place !== 'shared' &&
        workspaces.map((workspace) => (
          <WorkspaceSection
            key={workspace.id}
            workspace={workspace}
            isOnly={workspaces.length === 1}
            {...{ query, layout, isHeaded }}
          />
        ))}
      {place !== 'cloud' && <SharedSection {...{ query, layout, isHeaded }} />}
    </>
  );
}

interface SectionProps {
  query: string;
  layout: 'grid' | 'list';
  /** Below other projects: named, and gone when it has nothing to add. */
  isHeaded: boolean;
}

function WorkspaceSection({
  isHeaded,
  isOnly,
  layout,
  query,
  workspace,
}: SectionProps & { workspace: CloudWorkspace; isOnly: boolean }) {
  const { capped, id, name, unreachable } = workspace;
  const all = found(workspace, query);
  // Under 'all', a project with a folder on this computer is left out, since it would appear
  // twice. With 5 found and 2 of them here, 3 are shown and the heading counts 3; under 'cloud'
  // all 5 are.
  const shown = isHeaded ? all.filter(({ projectPath }) => !projectPath) : all;
  // An unreachable workspace keeps its section even under 'all', so that the message and its Try
  // again button can be seen.
  if (isHeaded && shown.length === 0 && !unreachable) return null;
  return (
    <section aria-label="Cloud" data-cloud-workspace={id} className="mb-5">
      {(isHeaded || !isOnly) && (
        <Heading icon="cloud" count={unreachable ? undefined : shown.length}>
          {isOnly ? 'Cloud' : `Cloud · ${name}`}
        </Heading>
      )}
      {capped && <p className="mb-2 text-tool text-ink-3">Showing the newest 500 synced projects.</p>}
      {unreachable || shown.length === 0 ? (
        <EmptyCloud workspace={workspace} query={query} />
      ) : (
        <Cards layout={layout}>
          {shown.map((project) => (
            <CloudProjectCard key={project.compositionId} workspaceId={id} project={project} layout={layout} />
          ))}
        </Cards>
      )}
    </section>
  );
}

function EmptyCloud({ query, workspace: { unreachable } }: { workspace: CloudWorkspace; query: string }) {
  // The order matters: an unreachable workspace is explained before the query is considered,
  // because its lack of projects says nothing about whether one matches.
  const words =
    unreachable === 'offline'
      ? "You're offline. Synced projects show here once you're back."
      : unreachable
        ? "Couldn't list this workspace's projects."
        : query.trim()
          ? `No synced project matches "${query.trim()}"`
          : 'Nothing synced yet. Turn on Sync in a project to put it here.';
  return (
    <p role="status" className="text-body text-ink-2">
      {words} {unreachable && <TextButton onClick={() => void readCloud()}>Try again</TextButton>}
    </p>
  );
}

function SharedSection({ isHeaded, layout, query }: SectionProps) {
  const shared = useCloud((cloud) => cloud.shared);
  // Null until the first reading ends. 'off' means there is no sharing to show, unlike 'failed',
  // which gets a message below.
  if (!shared || shared.at === 'off') return null;
  // A failed reading counts as no projects. The next line therefore drops the section under 'all',
  // and the failure is told only under 'shared'.
  const shown = shared.at === 'listed' ? shared.projects.filter(({ title }) => matches(title, query)) : [];
  if (isHeaded && shown.length === 0) return null;
  return (
    <section aria-label="Shared with me" data-shared-section className="mb-5">
      {isHeaded && (
        <Heading icon="person" count={shown.length}>
          Shared with me
        </Heading>
      )}
      {shared.at === 'listed' && shared.capped && (
        <p className="mb-2 text-tool text-ink-3">Showing the newest {shared.projects.length} shared projects.</p>
      )}
      {shown.length > 0 ? (
        <Cards layout={layout}>
          {shown.map((card) => (
            <SharedProjectCard key={card.projectId} card={card} layout={layout} />
          ))}
        </Cards>
      ) : (
        <p role="status" className="text-body text-ink-2">
          {shared.at === 'failed' ? (
            <>
              Couldn't list what others share with you.{' '}
              <TextButton onClick={() => void readCloud()}>Try again</TextButton>
            </>
          ) : query.trim() ? (
            `No shared project matches "${query.trim()}"`
          ) : (
            'Projects that others share with you show here.'
          )}
        </p>
      )}
    </section>
  );
}

/**
 * A count of 0 is still drawn; undefined leaves it out, as for a workspace whose projects could
 * not be listed.
 */
const Heading = ({ children, count, icon }: { icon: IconName; count: number | undefined; children: ReactNode }) => (
  <h2 className="mb-1.5 flex h-7 items-center gap-2 text-tool text-ink-2">
    <Icon name={icon} size={15} />
    {children} {count !== undefined && <Count>{count}</Count>}
  </h2>
);

const Cards = ({ children, layout }: { layout: 'grid' | 'list'; children: ReactNode }) => (
  <ul
    data-cloud-list-layout={layout}
    className={
      layout === 'grid' ? 'grid grid-cols-[repeat(auto-fill,minmax(200px,1fr))] gap-x-3 gap-y-4' : 'grid gap-px'
    }
  >
    {children}
  </ul>
);
