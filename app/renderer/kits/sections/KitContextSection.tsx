/*
 * Shows the files and rules of a kit, takes files dropped anywhere on the section, and offers to
 * add more. KitContextSection owns the draft of a new rule and passes it to KitRules, so that a
 * button in the header or in the empty box can open it. A kit with neither files, rules nor draft
 * shows ContextDropZone instead of the two columns. Whether onEdit is given decides if drops and
 * add buttons exist at all, while editing decides if the header actions and the remove buttons
 * show.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useState, type ReactNode } from 'react';
import { useDropTarget } from '../../frame/useDropTarget.ts';
import { addContext, addDropped, choosesFiles, setVerdict } from '../kitEdits.ts';
import { hasReadingFailed, isBeingRead, isEmptyKit, kitName, siteOf } from '../kitRecord.ts';
import { useKits } from '../kitStore.ts';
import { atRowEnd } from '../page/sectionParts.tsx';
import { contextFileGroups, type ContextGroup } from './contextFileGroups.ts';
import { KitRules } from './KitRules.tsx';

/** More of them than this are shown when they are asked for. */
const SHOWN = 8;

interface KitContextSectionProps {
  kit: BrandKit;
  /**
   * Whether the page is in editing now. It can be false with onEdit present, when the person may
   * change the kit but has not begun to.
   */
  editing: boolean;
  /** Turns the page to editing; missing where the kit is not the person's to change. */
  onEdit?: (() => void) | undefined;
}

/** Files and rules that every film made with the kit follows. */
export function KitContextSection({ editing, kit, onEdit }: KitContextSectionProps) {
  // Undefined while no rule is being written; any text, blank included, means the draft is open.
  const [draft, setDraft] = useState<string>();
  // The drop target is the whole section, not just the dashed box, so files can also be dropped
  // once the kit has content. Drags without files, such as selected text, are refused, and so is
  // every drag when onEdit is missing.
  const { over, target } = useDropTarget({
    takes: ({ dataTransfer }) => Boolean(onEdit) && dataTransfer.types.includes('Files'),
    drop: (data) => void addDropped(data),
  });
  const brand = kitName(kit);
  const groups = contextFileGroups(kit);
  // An open draft counts as content. Without that, writing the first rule of an empty kit would
  // leave the drop zone up, and KitRules, which takes the draft, would not be drawn.
  const isEmpty = groups.length === 0 && (kit.doc?.rules ?? []).length === 0 && draft === undefined;
  // Turns editing on, then opens a draft; one already begun is kept, so a second press loses no
  // text. Undefined without onEdit.
  const writeRule = onEdit && (() => (onEdit(), setDraft((now) => now ?? '')));
  // The assertion holds because writeRule is set under the same condition, a present onEdit.
  const actions = onEdit && <ContextActions onRule={writeRule!} />;
  return (
    <section
      id="kit-context"
      aria-label="Context"
      {...target}
      className={classNames(
        'rounded-panel transition-colors',
        over && 'bg-accent-soft outline-2 outline-offset-4 outline-accent-line',
      )}
    >
      <header className="mb-1 flex flex-wrap items-center gap-x-1">
        <h2 className="mr-auto text-body font-strong">Context</h2>
        {!isEmpty && editing && actions}
      </header>
      {isEmpty ? (
        <ContextDropZone brand={brand} actions={actions} />
      ) : (
        <>
          <p className="mb-3 max-w-[62ch] text-tool text-ink-2">
            {`Files and rules every ${brand} video follows. The video maker reads them on every run and asks for your approval before changing them.`}
          </p>
          <div className="grid gap-x-9 gap-y-5 @4xl:grid-cols-[minmax(0,1.4fr)_minmax(0,1fr)]">
            <ContextFiles editing={editing} groups={groups} />
            <KitRules {...{ draft, editing, kit, setDraft, writeRule }} />
          </div>
        </>
      )}
      {onEdit && <GuideNudge kit={kit} onEdit={onEdit} />}
    </section>
  );
}

/**
 * The file buttons need a window that can choose files and wait while the store is busy. Writing a
 * rule needs neither, since its press only opens a draft.
 */
function ContextActions({ onRule }: { onRule: () => void }) {
  const busy = useKits((kits) => kits.busy);
  return (
    <>
      {choosesFiles() && (
        <>
          <Button disabled={busy} className="text-ink-2" onClick={() => void addContext('files')}>
            Add files
          </Button>
          <Button disabled={busy} className="text-ink-2" onClick={() => void addContext('folder')}>
            Add a folder
          </Button>
        </>
      )}
      <Button className="text-ink-2" onClick={onRule}>
        Write a rule
      </Button>
    </>
  );
}

/**
 * Only draws the invitation; the section around it catches the drop. Without actions the text
 * stands alone.
 */
function ContextDropZone({ actions, brand }: { brand: string; actions: ReactNode }) {
  return (
    <div className="rounded-panel border border-dashed border-line-strong p-4 text-read text-ink-2">
      <p>
        <b className="font-strong text-ink">Drop files or a folder here.</b>
        {` Brand JSON, Markdown, PDFs, images: anything every ${brand} video should follow. The video maker reads them on every run and asks for your approval before changing them.`}
      </p>
      {actions && <div className="mt-2 -ml-3 flex flex-wrap gap-1">{actions}</div>}
    </div>
  );
}

function ContextFiles({ editing, groups }: { groups: readonly ContextGroup[]; editing: boolean }) {
  // Goes one way: once all are shown, the list stays long until the component is mounted anew.
  const [showsAll, setShowsAll] = useState(false);
  const busy = useKits((kits) => kits.busy);
  // With 11 groups, 8 are listed and the button below says 'Show all 11'; with 8 or fewer the two
  // lengths match and there is no button.
  const shown = showsAll ? groups : groups.slice(0, SHOWN);

  /** One after the other, and no further once one stays. */
  async function remove(ids: readonly string[]) {
    // A row can stand for several items, as a folder does. If the second of three cannot be
    // dropped, the first is already gone, the third is not tried, and the row still has items to
    // remove.
    for (const id of ids) if (!(await setVerdict(id, 'drop'))) return;
  }

  return (
    <div className="min-w-0">
      <h3 className="mb-1 text-tool text-ink-2">Files</h3>
      {groups.length === 0 && <p className="text-read text-ink-3">No files yet.</p>}
      <ul aria-label="Files">
        {shown.map(({ folder, itemIds, key, meta, name }) => (
          <li key={key} className="group/item relative flex h-control items-center gap-2 text-read">
            <Icon name={folder ? 'folder' : 'file'} size={16} className="flex-none text-ink-2" />
            <span title={name} className="min-w-0 flex-1 truncate">
              {name}
            </span>
            <span className="figures flex-none text-tool text-ink-3">{meta}</span>
            {editing && (
              <Button
                size="tool"
                aria-label={`Remove ${name}`}
                disabled={busy}
                className={atRowEnd}
                onClick={() => void remove(itemIds)}
              >
                Remove
              </Button>
            )}
          </li>
        ))}
      </ul>
      {shown.length < groups.length && (
        <TextButton className="mt-1 text-tool" onClick={() => setShowsAll(true)}>
          Show all {groups.length}
        </TextButton>
      )}
    </div>
  );
}

/** A guide says more than a website does. */
function GuideNudge({ kit, onEdit }: { kit: BrandKit; onEdit: () => void }) {
  const busy = useKits((kits) => kits.busy);
  // Any context file counts as a guide, whatever it is, so the first one added makes the nudge go
  // away.
  const hasGuide = contextFileGroups(kit).length > 0;
  if (hasGuide || !choosesFiles()) return null;
  // An empty kit names no site, and then only the sentence about the guide is left.
  const site = isEmptyKit(kit) ? undefined : siteOf(kit);
  // Being read wins over a failed reading when both hold, and neither is shown unless there is a
  // site to name before it.
  const reading = isBeingRead(kit) ? 'Being read now.' : hasReadingFailed(kit) ? 'Not read to its end.' : undefined;
  return (
    <div className="mt-4 flex flex-wrap items-center gap-x-3 gap-y-1 text-read text-ink-2">
      <p className="min-w-0 flex-1 basis-60">
        {site && (
          <>
            <b className="font-strong text-ink">{site}</b> {reading && `${reading} `}
            {'Only the website so far. '}
          </>
        )}
        A brand guide PDF adds rules and exact values.
      </p>
      <Button
        kind="line"
        disabled={busy}
        onClick={() => {
          // Editing is turned on before the files are asked for, so the page is already in that
          // state when they arrive.
          onEdit();
          void addContext('files');
        }}
      >
        Add a guide
      </Button>
    </div>
  );
}
