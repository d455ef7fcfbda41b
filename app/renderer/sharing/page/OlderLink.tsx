import { Button } from '@vantora/kit/controls/Button.tsx';
import { useEffect, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { Note } from '../Note.tsx';
import { useSharing } from '../SharingContext.ts';

/** A public link of the earlier way to share. */
export function OlderLink() {
  const { project } = useSharing();
  const [isOn, setOn] = useState(false);
  const [isStopping, setStopping] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  useEffect(() => {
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

  async function turnOff() {
    setStopping(true);
    setFailure(null);
    try {
      await desktop.share.oldLinkOff(project.path);
      setOn(false);
    } catch (problem) {
      setFailure(failureSentence(problem));
    } finally {
      setStopping(false);
    }
  }

  return (
    <section aria-label="Older link" className="mt-2 grid gap-2">
      <span className="flex items-center gap-2">
        <span className="flex-1">An older public link is still on</span>
        <Button kind="line" size="tool" disabled={isStopping} onClick={() => void turnOff()}>
          Turn off
        </Button>
      </span>
      {failure && <Note tone="failed">{failure}</Note>}
    </section>
  );
}
