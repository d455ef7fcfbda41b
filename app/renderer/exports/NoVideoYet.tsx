/*
 * Stands in for the export form while the project has no video, and leads to the chat.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { projectChat } from '../composer/projectChat.ts';

export function NoVideoYet({ project, isBeingMade }: { project: Folder; isBeingMade: boolean }) {
  // The button only puts the focus in the project's chat; it sends nothing. `data-export-foot` is
  // the mark by which `RemoveRowButton` finds a button to focus.
  return (
    <>
      <p data-no-video className="flex-1 px-3.5 pt-2 text-read text-ink-2">
        This project has no video yet, only its starting title. Ask for a film in the chat, or put something on the
        timeline. Then export it here.
      </p>
      <footer data-export-foot className="flex flex-none flex-col px-3.5 pt-2.5 pb-2">
        <Button kind="go" size="home" busy={isBeingMade} onClick={() => projectChat(project).focus()}>
          {isBeingMade ? 'Making the video' : 'Make the video'}
        </Button>
      </footer>
    </>
  );
}
