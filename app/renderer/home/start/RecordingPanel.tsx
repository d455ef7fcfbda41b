/*
 * Makes a project from recordings the person chooses and opens it. The steps build on one another:
 * the chosen files give a project path, the opened project becomes the current one, and then the
 * list of recent projects is read again. A failure at any step is shown as a sentence below the
 * button.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useState } from 'react';
import { setProject } from '../../frame/project/projectSession.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';

export function RecordingPanel() {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');

  async function choose() {
    // Clears the message of an earlier try, so that it does not stand beside the new one.
    setError('');
    setBusy(true);
    try {
      const files = await desktop.projects.chooseFiles({ folders: false, recording: true });
      // An empty choice ends quietly without a project; `finally` still runs and frees the button.
      if (files.length === 0) return;
      const { path } = await desktop.projects.createFromMedia(files);
      setProject(await desktop.projects.open(path));
      await refreshProjects();
    } catch (failure) {
      setError(failureSentence(failure));
    } finally {
      setBusy(false);
    }
  }

  return (
    <div className="flex flex-[0_1_420px] flex-col items-start justify-center gap-4 rounded-sheet bg-raised p-8 shadow-sheet">
      <p className="max-w-[38ch] text-prompt">
        Begin with what you have filmed. It opens as a project of its own; the recording stays where it is.
      </p>
      <Button kind="go" size="go" busy={busy} onClick={() => void choose()}>
        {busy ? 'Opening' : 'Choose a recording'}
      </Button>
      {error && (
        <p role="alert" className="text-read text-failed select-text">
          {error}
        </p>
      )}
    </div>
  );
}
