/*
 * Looks up whether the project still has a public link of the earlier kind and offers to turn it
 * off. Nothing is drawn until the answer is yes.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useEffect, useState } from 'react';
import { Note } from '../Note.tsx';
import { useSharing } from '../SharingContext.ts';
import { usePress } from './usePress.ts';

/** A public link of the earlier way to share. */
export function OlderLink() {
  const { project } = useSharing();
  const [isOn, setOn] = useState(false);
  const { failure, isWorking, press } = usePress(async () => {
    await desktop.share.oldLinkOff(project.path);
    // Runs after the call has succeeded; if that rejects, the section stays and shows the failure.
    setOn(false);
  });
  useEffect(() => {
    // Cleared when the path changes or the section goes away, so a late answer about the former
    // project is dropped.
    let isShown = true;
    desktop.share.oldLink(project.path).then(
      (found) => isShown && setOn(found === true),
      () => undefined,
    );
    return () => {
      isShown = false;
    };
  }, [project.path]);
  if (!isOn) return null;

  return (
    <section aria-label="Older link" className="mt-2 grid gap-2">
      <span className="flex items-center gap-2">
        <span className="flex-1">An older public link is still on</span>
        <Button kind="line" size="tool" disabled={isWorking} onClick={press}>
          Turn off
        </Button>
      </span>
      {failure && <Note tone="failed">{failure}</Note>}
    </section>
  );
}
