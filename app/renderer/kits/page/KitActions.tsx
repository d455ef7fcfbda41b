/*
 * Gives a kit's page the controls of its head: starting a project, deleting the kit, closing the
 * page and using the kit for videos. State is read from the kits store, and the buttons call its
 * functions or the callback handed in. Deleting goes through a dialog that is told the kit's
 * contents and any refusal, and the page closes before the deletion begins.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useState } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { useStartingProject } from '../../frame/project/newProject.ts';
import { kitColors, kitFiles, kitFonts, kitMarks, kitName, notRemoved, screenshots } from '../kitRecord.ts';
import { closeKit, makeDefault, nameOfKit, useKits } from '../kitStore.ts';
import { deleteKitsAndSay } from '../list/deleteKits.ts';
import { DeleteKitsDialog } from '../list/DeleteKitsDialog.tsx';
import { blockedWords, whyBlocked } from './whyBlocked.ts';

export type NewProject = ((kitId: string) => void) | undefined;

/** What can be done with a finished kit. */
export function KitPageActions({ kit, newProject }: { kit: BrandKit; newProject: NewProject }) {
  const { busy, list } = useKits();
  const isStarting = useStartingProject((start) => start.busy);
  const id = kit.brand_kit_id;
  // Ownership and the refusal to delete stand in the list's row, not in the kit. While the list is
  // missing or has no such row, the menu for deleting stays away.
  const row = list?.find(({ brand_kit_id: own }) => own === id);
  // The same reason both blocks the project button and picks the words that explain it.
  const why = whyBlocked(kit);
  return (
    <>
      {newProject && (
        <Button
          kind="go"
          size="home"
          busy={isStarting}
          disabled={busy}
          blocked={why && blockedWords[why]}
          onClick={() => newProject(id)}
        >
          {isStarting ? 'Creating a project…' : 'New project with this kit'}
        </Button>
      )}
      {row?.owned && (
        <KitActionsMenu
          id={id}
          name={kitName(kit)}
          refused={row.delete_refusal}
          contents={listed.format(kitContents(kit))}
        />
      )}
      <CloseKit />
    </>
  );
}

/** Back to all kits; it stands at the end of every head of the page. */
export function CloseKit() {
  return (
    <IconButton label="All brand kits" size="home" onClick={closeKit}>
      <Icon name="close" size={17} />
    </IconButton>
  );
}

/**
 * Stands below the component that uses it, which works because it is read on rendering, after the
 * module has run. It joins three parts as "5 colours, 1 font, and 2 files", and an empty array as
 * an empty string.
 */
const listed = new Intl.ListFormat('en');

/** "5 colours", "1 font" … */
export function kitContents(kit: BrandKit): string[] {
  // Screenshots and files share one count, taken after the removed ones are dropped.
  const counts = [
    { count: kitColors(kit).length, one: 'colour' },
    { count: kitFonts(kit).length, one: 'font' },
    { count: kitMarks(kit).length, one: 'logo' },
    { count: notRemoved(kit, [...screenshots(kit), ...kitFiles(kit)]).length, one: 'file' },
  ];
  // Zero counts vanish, so counts of 5, 1, 0 and 2 leave three entries, and a kit with nothing in
  // it gives an empty array. The plural is a bare "s", so a new word here must form it that way.
  return counts.flatMap(({ count, one }) => (count > 0 ? [`${count} ${one}${count === 1 ? '' : 's'}`] : []));
}

interface KitActionsMenuProps {
  id: string;
  name: string;
  /**
   * Undefined when the row names no refusal; the dialog gets it as it stands.
   */
  refused: string | undefined;
  contents: string;
}

function KitActionsMenu({ contents, id, name, refused }: KitActionsMenuProps) {
  const [isAsking, setAsking] = useState(false);
  const { showNotice } = noticeChannel('home');
  return (
    <>
      <DropdownMenu
        align="end"
        trigger={
          <IconButton label={`Actions for ${name}`} size="row">
            <Icon name="more" size={17} />
          </IconButton>
        }
      >
        <MenuItem tone="danger" icon={<Icon name="trash" size={15} />} onClick={() => setAsking(true)}>
          Delete brand kit
        </MenuItem>
      </DropdownMenu>
      <DeleteKitsDialog
        open={isAsking}
        ids={[id]}
        names={nameOfKit}
        refused={refused}
        contents={contents}
        onClose={() => setAsking(false)}
        onDelete={() => {
          // Closing comes first and the deletion is not awaited, so its outcome is told through
          // the notice channel of the home view. The name comes from the props, so the message
          // does not depend on the kit still being in the store.
          closeKit();
          void deleteKitsAndSay([id], () => name, showNotice);
        }}
      />
    </>
  );
}

/** Where a kit is from, and whether films are made in it. */
export function KitUsageLine({ kitId, site }: { kitId: string; site: string | undefined }) {
  // Read from the store rather than from the answer below, so the button gives way to the tick
  // whichever part of the app sets the default.
  const isDefault = useKits(({ defaultId }) => defaultId === kitId);
  const [answer, setAnswer] = useState<{ text: string; bad: boolean }>();
  const [isAsking, setIsAsking] = useState(false);

  async function use() {
    // The last answer is cleared before the wait, so that a second try does not stand beside the
    // words of the first. The button stays disabled until the new answer is set.
    setAnswer(undefined);
    setIsAsking(true);
    setAnswer(await makeDefault(kitId));
    setIsAsking(false);
  }

  return (
    <p className="flex flex-wrap items-center gap-x-1.5 text-body text-ink-2">
      {site && <span>{`From ${site} ·`}</span>}
      {isDefault ? (
        <span className="flex items-center gap-1">
          <Icon name="check" size={13} />
          Used for videos
        </span>
      ) : (
        <TextButton disabled={isAsking} onClick={() => void use()}>
          Use for videos
        </TextButton>
      )}
      {answer && (
        <span role={answer.bad ? 'alert' : 'status'} className={answer.bad ? 'text-failed' : undefined}>
          {answer.text}
        </span>
      )}
    </p>
  );
}
