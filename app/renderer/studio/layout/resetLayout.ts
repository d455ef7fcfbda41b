import { useLayout } from './layout.ts';
import { closeSideColumn } from './sideColumn.ts';
import { useTimelineDock } from './timelineDock.ts';

/** Every panel of the project screen in its place, at its usual size. */
export function resetLayout(): void {
  useLayout.setState(useLayout.getInitialState());
  useTimelineDock.setState({ open: true, height: null });
  closeSideColumn();
}
