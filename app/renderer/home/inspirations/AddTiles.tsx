/*
 * Draws the tiles that add something to the inspirations: a video from disk, a video by its link,
 * or a new folder. All three share one tile and differ in what a press starts: a file choice, a
 * popover with a form, or a name field beneath the tile. The upload and link tiles hand the given
 * folder on to the saving code.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useState, type ComponentPropsWithRef, type ReactNode } from 'react';
import { track } from '../../frame/reports.ts';
import { NewFolderField } from '../../inspirations/folders/NewFolderField.tsx';
import { savedNow } from '../../inspirations/savedStore.ts';
import { checkLink, readLink, saveLink } from './saveLink.ts';
import { chooseVideo } from './saveVideo.ts';

interface AddTileProps extends ComponentPropsWithRef<'button'> {
  icon: IconName;
  name: string;
  /**
   * Stands beneath the tile in place of the name; anything falsy brings the name back.
   */
  caption?: ReactNode;
}

/** One way to add something, in the row of folders. */
function AddTile({ caption, icon, name, ...button }: AddTileProps) {
  // The passed props come after `type` and the label and can replace them, but the class name
  // comes last and stays fixed.
  return (
    <div className="w-[148px] flex-none">
      <button
        type="button"
        aria-label={name}
        {...button}
        className="grid aspect-4/3 w-full place-items-center rounded-panel text-ink-2 inset-ring inset-ring-line-strong transition-colors hover:bg-hover hover:text-ink active:bg-press"
      >
        <Icon name={icon} size={20} />
      </button>
      <div className="px-0.5 pt-1.5 text-tool text-ink-2">{caption || name}</div>
    </div>
  );
}

export function UploadTile({ folder }: { folder: string | null }) {
  return <AddTile icon="export" name="Upload a video" onClick={() => void chooseVideo(folder)} />;
}

export function LinkTile({ folder }: { folder: string | null }) {
  const [open, setOpen] = useState(false);
  return (
    <Popover
      open={open}
      onOpenChange={(opens) => {
        // Called for opening and closing alike; only opening is reported.
        if (opens) track('inspiration_link_tile_opened');
        setOpen(opens);
      }}
      aria-label="Add from a link"
      align="start"
      className="w-80"
      trigger={<LinkTileButton />}
    >
      <LinkForm folder={folder} onDone={() => setOpen(false)} />
    </Popover>
  );
}

/** The popover says whether it is open. */
const LinkTileButton = (props: ComponentPropsWithRef<'button'>) => (
  <AddTile icon="link" name="Add from a link" {...props} />
);

/**
 * Reads the typed text as a link, checks it against what is saved, then saves it and closes. A
 * refusal at either step stays in the form as the field's error.
 */
function LinkForm({ folder, onDone }: { folder: string | null; onDone: () => void }) {
  const [typed, setTyped] = useState('');
  const [error, setError] = useState<string>();
  function add() {
    const link = readLink(typed);
    // Asks for the saved inspirations at the moment of submitting, so the check does not rest on
    // an older render. Text that is no link skips it and is turned down on the next line.
    const refusal = link ? checkLink(link, savedNow().inspirations) : undefined;
    if (!link) return setError('That is no link. Copy it from the address bar of the video’s page.');
    if (refusal) {
      // Reports the reason alone, without the link that was typed.
      track(`inspiration_link_refused:${refusal.reason}`);
      return setError(refusal.sentence);
    }
    // Not waited for: the popover closes at once, and how the saving ends is not shown in this
    // form.
    void saveLink(link, folder, 'link');
    onDone();
  }
  return (
    <form
      className="flex items-start gap-2"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load a page.
        event.preventDefault();
        add();
      }}
    >
      <Field
        autoFocus
        inputMode="url"
        autoComplete="off"
        spellCheck={false}
        className="flex-1"
        aria-label="Link to a video"
        placeholder="Link to a video"
        value={typed}
        error={error}
        onChange={({ currentTarget }) => {
          setTyped(currentTarget.value);
          // The error belongs to the text that was submitted, so the first edit takes it away.
          setError(undefined);
        }}
      />
      <Button type="submit" kind="solid" disabled={typed.trim() === ''}>
        Save
      </Button>
    </form>
  );
}

/**
 * While naming, the field takes the place of the caption. When it is done, `naming` is false again
 * and the tile shows its name.
 */
export function NewFolderTile() {
  const [naming, setNaming] = useState(false);
  return (
    <AddTile
      icon="plus"
      name="New folder"
      onClick={() => setNaming(true)}
      caption={naming && <NewFolderField onDone={() => setNaming(false)} />}
    />
  );
}
