import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { PROJECT_SORTS } from '@vantora/studio-contracts/projects/homeList.ts';
import { sortBy, useListView } from './listView.ts';
import { sortLabels } from './sortProjects.ts';

/** The order of the projects, inside a menu; the same for the list and for the grid. */
export function SortChoice() {
  const by = useListView(({ sort }) => sort.by);
  return (
    <MenuRadioGroup
      label="Sort by"
      value={by}
      onChange={sortBy}
      options={PROJECT_SORTS.map((value) => ({ value, label: sortLabels[value] }))}
    />
  );
}
