/*
 * Prepares an import: a download folder, a connection to the recording site and the link of a
 * recording. The link is state of SetupView, shared by the project list and the text field, so a
 * picked project fills the field and a pasted link marks its row. Opening needs both a link and a
 * folder. Everything else goes through the handoff, whose status decides which controls are drawn,
 * so an action shows here once that status changes.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { isInBrowser } from '../../account/signInFor.ts';
import { copyText } from '../../frame/copyText.ts';
import { RecordedProjects } from './RecordedProjects.tsx';
import type { Handoff } from './useTrackHandoff.ts';

interface SetupViewProps {
  handoff: Handoff;
  project: Folder;
}

/** Before an import: where downloads arrive, and the recording's page. */
export function SetupView({ handoff, project }: SetupViewProps) {
  // A failed project list makes the handoff read its status again; if that says the connection has
  // ended, the connect button takes the list's place.
  const { act, open, status } = handoff;
  // Typing the exact link of a listed project marks it as chosen, too, since the list compares
  // links and keeps no choice of its own.
  const [link, setLink] = useState('');
  return (
    <div className="mt-2 flex flex-col gap-3.5">
      <DownloadFolder handoff={handoff} />
      {status.connected ? (
        <RecordedProjects link={link} onPick={setLink} onFailed={() => void handoff.read()} />
      ) : (
        <Button kind="line" className="self-start" onClick={() => act('connect')}>
          Connect Zozirirud to pick a project
        </Button>
      )}
      <form
        className="flex items-end gap-2"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew, losing
          // the state of the app.
          event.preventDefault();
          // The same two conditions that enable the button. Blanks alone do not count as a link.
          if (link.trim() && status.folder !== null) open(project, link);
        }}
      >
        <Field
          label="Zozirirud link"
          className="flex-1"
          value={link}
          placeholder="Paste a link to your recording"
          autoComplete="off"
          spellCheck={false}
          onChange={({ target }) => setLink(target.value)}
        />
        <Button type="submit" kind="go" disabled={!link.trim() || status.folder === null}>
          Open
        </Button>
      </form>
      {status.connected && (
        <TextButton className="self-start" onClick={() => act('disconnect')}>
          Disconnect Zozirirud
        </TextButton>
      )}
      {status.extensionBundled && <GuideExtension handoff={handoff} />}
    </div>
  );
}

/**
 * Has three states, tested in this order: a known folder is shown wherever the app runs, a browser
 * tab without one is sent to the desktop window, and the desktop window offers the chooser.
 */
function DownloadFolder({ handoff: { act, status } }: { handoff: Handoff }) {
  // In a tab the folder can be seen but not changed, so the "Change" button is left out there.
  const isTab = isInBrowser();
  if (status.folder !== null)
    return (
      <p className="flex items-baseline gap-2">
        <span className="min-w-0 flex-1 wrap-anywhere text-ink-2">Saving to {status.folder}</span>
        {!isTab && <TextButton onClick={() => act('chooseFolder')}>Change</TextButton>}
      </p>
    );
  if (isTab)
    return (
      <p className="text-ink-2">
        Choose your browser’s download folder in the window of Vantora: a browser tab cannot tell where a folder lies.
      </p>
    );
  // Reached in the desktop window alone, with no folder chosen yet. Choosing one here does not set
  // the browser's own download folder, which is why the hint asks for that.
  return (
    <div>
      <Button kind="line" icon={<Icon name="folder" size={15} />} onClick={() => act('chooseFolder')}>
        Choose your browser’s download folder
      </Button>
      <p className="mt-1.5 text-micro text-ink-3">Set your browser to save downloads to the same folder.</p>
    </div>
  );
}

/** A browser takes an extension that is in no store from a folder of the person's. */
function GuideExtension({ handoff: { act, status } }: { handoff: Handoff }) {
  // Null until the extension has been saved, and the switch between offering it and explaining how
  // to load it. The action 'saveExtension' serves both states: it is also what "Show the folder"
  // runs, a button that a browser tab does not get.
  const { extensionFolder: folder } = status;
  return (
    <section aria-label="Browser extension" className="rounded-control bg-hover px-3 py-2.5">
      <p className="font-strong">Not sure what to press on Zozirirud?</p>
      {folder === null ? (
        <>
          <p className="mt-0.5 mb-2 text-ink-2">A small browser extension points at the right buttons.</p>
          <Button kind="line" size="tool" onClick={() => act('saveExtension')}>
            Save the extension
          </Button>
        </>
      ) : (
        <>
          <p className="mt-0.5 text-ink-2">
            On your browser’s extensions page, turn on developer mode and load this folder.
          </p>
          <Field readOnly label="Extension folder" className="my-2" value={folder} title={folder} />
          <span className="flex gap-3.5">
            <TextButton onClick={() => void copyText(folder)}>Copy path</TextButton>
            {!isInBrowser() && <TextButton onClick={() => act('saveExtension')}>Show the folder</TextButton>}
          </span>
        </>
      )}
    </section>
  );
}
