/*
 * Puts the publish page beside the list of projects.
 */
import { PublishPage } from '../publish/PublishPage.tsx';
import { HomeFrame } from './HomeFrame.tsx';

export function PublishScreen() {
  return (
    <HomeFrame>
      <PublishPage />
    </HomeFrame>
  );
}
