/*
 * Props shared by the panel's screens; view is what publishView makes of state.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { PublishState, PublishView } from '../publishState.ts';

export interface ScreenProps {
  project: RecentProject;
  state: PublishState;
  view: PublishView;
}
