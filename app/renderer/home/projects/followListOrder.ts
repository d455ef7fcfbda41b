import type { ListOrder } from '@vantora/studio-contracts/projects/homeList.ts';
import { noteError } from '../../frame/reports.ts';
import { useListView } from './listView.ts';

/** Other pages hear of this one by it. */
const own = crypto.randomUUID();

/** Folders and order are the same in every window and tab. What this page remembers of them is there at once. */
export function followListOrder(): () => void {
  const { getState: view, setState } = useListView;
  const atFirst = view();
  let taken: ListOrder | undefined;
  const take = ({ folders, sort }: ListOrder) => {
    taken = { folders, sort };
    setState(taken);
  };
  function keep() {
    const { folders, sort } = view();
    desktop.projects.keepOrder({ folders, sort }, own).catch((failure: unknown) => noteError(failure, 'project order'));
  }

  /** Until the answer, a page that remembers nothing would put that over what is kept. */
  let isAsked = false;
  void desktop.projects
    .order()
    .catch((failure: unknown) => noteError(failure, 'project order'))
    .then((kept) => {
      isAsked = true;
      const isUntouched = view().folders === atFirst.folders && view().sort === atFirst.sort;
      if (kept && isUntouched) take(kept);
      else if (!isUntouched || view().folders.length > 0 || view().sort.by !== 'recent') keep();
    });
  const stops = [
    desktop.projects.onOrdered(({ by, order }) => by !== own && take(order)),
    useListView.subscribe(({ folders, sort }, before) => {
      const isChanged = folders !== before.folders || sort !== before.sort;
      if (isAsked && isChanged && !(folders === taken?.folders && sort === taken.sort)) keep();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
