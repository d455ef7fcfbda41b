/*
 * Offers the choice between places, with counts that follow the search, and a button that reads
 * the cloud again. The chosen place belongs to the parent; the lists come from the cloud store,
 * whose first reading is started here.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { readCloud, useCloud, useHasCloud, useHasPlaces } from './cloudStore.ts';
import { found, matches, type Place } from './places.ts';

interface PlaceTabsProps {
  place: Place;
  /** Of projects on this computer. */
  local: number;
  query: string;
  onPlace: (place: Place) => void;
}

/** Projects on this computer, in the cloud, and of others. Nothing where there is only this computer. */
export function PlaceTabs({ local, onPlace, place, query }: PlaceTabsProps) {
  const { isReading, list, shared } = useCloud();
  const hasCloud = useHasCloud();
  const hasPlaces = useHasPlaces();
  // Must stand before the early return below: until a reading ends there are no places and nothing
  // is drawn, yet this reading is what brings them. It runs again when the person signs in.
  useEffect(() => {
    if (hasCloud) void readCloud();
  }, [hasCloud]);
  const workspaces = list?.at === 'listed' ? list.workspaces : [];
  const isShared = shared !== null && shared.at !== 'off';
  if (!hasPlaces) return null;
  // The length is checked because every() is true for an empty list. One unreachable workspace
  // hides the number, as the sum would be too low.
  const isReached = workspaces.length > 0 && workspaces.every(({ unreachable }) => !unreachable);
  const inCloud = workspaces.flatMap((workspace) => found(workspace, query)).length;
  return (
    <span className="mb-3 flex items-center gap-1">
      <TabList<Place> label="Where projects are" value={place} onChange={onPlace}>
        <Tab value="all">All</Tab>
        <Tab value="here">
          <Icon name="laptop" size={15} /> On this {systemWords.computer} ({local})
        </Tab>
        {workspaces.length > 0 && (
          <Tab value="cloud">
            <Icon name="cloud" size={15} /> Cloud{isReached && ` (${inCloud})`}
          </Tab>
        )}
        {isShared && (
          <Tab value="shared">
            <Icon name="person" size={15} /> Shared with me
            {shared.at === 'listed' && ` (${shared.projects.filter(({ title }) => matches(title, query)).length})`}
          </Tab>
        )}
      </TabList>
      <IconButton
        label="Refresh cloud projects"
        data-cloud-refresh
        size="tool"
        busy={isReading}
        onClick={() => void readCloud()}
      >
        <Icon name="rerun" size={15} />
      </IconButton>
    </span>
  );
}
