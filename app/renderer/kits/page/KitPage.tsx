/*
 * Shows the kit that is open in the store, or a skeleton or a failure while there is none. The
 * page has three faces, worked out on each render from the kit, its job and its fill: being made,
 * to be looked over, and finished. A kit that was watched while it filled stays on the making view
 * after a good end, until the person opens it. Otherwise the reader shows its sections, which can
 * be edited while the kit is unfinished or once editing is switched on, unless the list says that
 * it belongs to someone else.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { ProgressRing } from '@vantora/kit/marks/ProgressRing.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useEffect, useState, type ReactNode } from 'react';
import { KitApprovalCard } from '../../chat/questions/DockedQuestion.tsx';
import { useDropTarget } from '../../frame/useDropTarget.ts';
import { useFill } from '../fillKit.ts';
import { addDropped, finishKit } from '../kitEdits.ts';
import { loadKitFonts } from '../kitMedia.ts';
import { hasReadingFailed, isBeingRead, isEmptyKit, isOver, kitName, siteOf } from '../kitRecord.ts';
import { openKit, useKits } from '../kitStore.ts';
import { ListMessage } from '../list/KitListPage.tsx';
import { KitMark } from '../marks/KitMark.tsx';
import { MakingView } from '../making/MakingView.tsx';
import { useProjectKit } from '../projectKits.ts';
import { kitLook } from '../samples/kitLook.ts';
import { SampleScreens } from '../samples/SampleScreens.tsx';
import { CloseKit, kitContents, KitPageActions, KitUsageLine, type NewProject } from './KitActions.tsx';
import { KitReader } from './KitReader.tsx';
import { kitSections } from './kitSections.tsx';
import { KitReviewLead, reviewTitle, type StartInChat } from './ReviewLead.tsx';
import { blockedWords, whyBlocked } from './whyBlocked.ts';

export interface KitPageWays {
  /** Makes the kit the one of the next film. */
  onUse: (kitId: string) => void;
  /**
   * Reaches the button in the head only once the kit is accepted.
   */
  newProject?: NewProject;
  /**
   * Passed on to the lead of an unfinished kit; left out, a site that can't be scanned gets no
   * button for the chat.
   */
  onStartInChat?: StartInChat;
}

export function KitPageLoader(ways: KitPageWays) {
  const { error, job, kit, kitId } = useKits();
  // Runs again whenever the store holds another kit object, even under the same id, so fonts that
  // came with a change are loaded too.
  useEffect(() => {
    if (kit) void loadKitFonts(kit);
  }, [kit]);
  // The key starts the page afresh for another kit. Without it, the editing and watching state of
  // one kit would carry over to the next.
  if (kit) return <KitPage key={kit.brand_kit_id} kit={kit} {...ways} />;
  // With a job, its error is told word for word; without one, the failure is put in general words.
  // Trying again needs the store to still hold the kit's id.
  return (
    <>
      <KitHead end={<CloseKit />} />
      {error ? (
        <ListMessage
          isFailure
          said={job ? error : "We couldn't open this kit."}
          act="Try again"
          onAct={() => void openKit(kitId!)}
        />
      ) : (
        <KitSkeleton />
      )}
    </>
  );
}

/**
 * Its columns have the reader's split of 7 to 5, so the layout shifts little when the kit arrives.
 * The hidden line says to a screen reader what the shimmer says to the eye.
 */
function KitSkeleton() {
  return (
    <div role="status" className="grid grid-cols-[7fr_5fr] gap-9">
      <span className="sr-only">Opening the kit…</span>
      <Shimmer className="aspect-video rounded-[8px]" />
      <span className="grid content-start gap-7">
        {[0, 1, 2].map((line) => (
          <Shimmer key={line} className="h-24 rounded-[8px]" />
        ))}
      </span>
    </div>
  );
}

/**
 * The header carries the drag class, and its end is marked as no part of it so that the controls
 * there take clicks. A control placed among the children would need the same mark.
 */
function KitHead({ children, end }: { children?: ReactNode; end: ReactNode }) {
  return (
    <header className="drag-region clear-of-buttons-right flex min-h-[92px] flex-none items-center gap-3 py-3 low:min-h-20">
      <div className="flex min-w-0 flex-1 items-center gap-4">{children}</div>
      <div className="no-drag flex flex-none items-center gap-2">{end}</div>
    </header>
  );
}

function KitPage({ kit, newProject, onStartInChat, onUse }: KitPageWays & { kit: BrandKit }) {
  const { busy, error, job, list } = useKits();
  const id = kit.brand_kit_id;
  const name = kitName(kit);
  const fill = useFill(id);
  // One of three is enough: the kit itself says that it is being read, a job is not over, or a
  // fill is running.
  const isFilling = isBeingRead(kit) || (job !== null && !isOver(job.status)) || fill?.at === 'running';
  /** It stays so when its site is read once more, and that fails. */
  const isAccepted = kit.setup_status === 'success';
  // An accepted kit whose site is being read again is not finished for as long as that lasts, nor
  // if it fails.
  const isFinished = !isFilling && !hasReadingFailed(kit) && isAccepted;
  const [isEditing, setEditing] = useState(false);
  /** What was watched to its end is told, before the kit itself takes its place. */
  const [wasFilling, setWasFilling] = useState(isFilling);
  // Set while rendering, so React renders again before anything is painted; the condition keeps
  // this from looping. The flag is only raised here, and opening the kit from the making view
  // lowers it.
  if (isFilling && !wasFilling) setWasFilling(true);
  // A missing job or fill counts as no failure.
  const hasEndedWell =
    !hasReadingFailed(kit) && fill?.at !== 'failed' && !['failed', 'cancelled'].includes(job?.status ?? '');
  // When the last job ends with colours found, isFilling turns false while wasFilling is still
  // true, so the making view stays and the badge reads "Ready". A failed or empty result goes
  // straight to the review, and a kit that was complete when opened never passes through here.
  const hasJustFinished = wasFilling && !isFilling && hasEndedWell && !isEmptyKit(kit);
  const isMaking = isFilling || hasJustFinished;
  // Only a row that says so makes the kit someone else's. With no list or no row it counts as the
  // person's own, unlike in the delete menu, which wants a row marked as owned.
  const isOwn = list?.find(({ brand_kit_id: own }) => own === id)?.owned !== false;
  // An unfinished kit is open to edits without the toggle, which appears for a finished one.
  const editing = isOwn && (isEditing || !isFinished);
  // The types are checked because a browser names them during a drag, when the files themselves
  // can't be read yet.
  const { over, target } = useDropTarget({
    takes: ({ dataTransfer }) => isOwn && !isFilling && dataTransfer.types.includes('Files'),
    drop: (data) => void addDropped(data),
  });

  // A kit whose end is still being told may already be finished, so the making view has to be
  // ruled out as well.
  const shown = isFinished && !isMaking;
  return (
    <div
      {...target}
      data-kit-page={id}
      className={over ? `${column} outline-2 -outline-offset-4 outline-accent-line` : column}
    >
      <KitHead
        end={
          isMaking ? (
            <>
              {hasJustFinished && <Badge>Ready</Badge>}
              {isFilling && <ProgressRing fraction={(job?.progress ?? 0) / 100} />}
              <CloseKit />
            </>
          ) : (
            <>
              {isFinished && isOwn && <EditToggle isEditing={isEditing} onChange={setEditing} />}
              {!isAccepted && <UseKit kit={kit} onUse={onUse} busy={busy} />}
              <KitPageActions kit={kit} newProject={isAccepted ? newProject : undefined} />
            </>
          )
        }
      >
        {(shown || isMaking) && <KitMark kit={kit} name={name} className="size-12 text-title" />}
        <div className="min-w-0">
          <h1 className="cut-wide truncate text-hero">{shown || isMaking ? name : reviewTitle(kit)}</h1>
          {shown && <KitUsageLine kitId={id} site={siteOf(kit)} />}
          {!shown && !isMaking && !whyBlocked(kit) && (
            <p className="truncate text-body text-ink-2">Keep what's right. Each pick shows on the frames.</p>
          )}
        </div>
      </KitHead>
      <div className="max-w-[640px] flex-none">
        <KitApprovalCard kitId={id} />
      </div>
      {error && (
        <p role="alert" className="pb-3 text-read text-failed">
          {error}
        </p>
      )}
      {isMaking ? (
        <MakingView
          kit={kit}
          name={name}
          job={job}
          said={fill?.at === 'running' ? fill.said : undefined}
          isDone={hasJustFinished}
          onOpen={() => setWasFilling(false)}
        />
      ) : (
        <KitReader
          sections={kitSections(kit, { editing, onEdit: isOwn ? () => setEditing(true) : undefined })}
          lead={
            <>
              {!isFinished && <KitReviewLead {...{ job, kit, onStartInChat }} />}
              {!isEmptyKit(kit) && (
                <>
                  <KitCover kit={kit} />
                  <SampleScreens look={kitLook(kit)} />
                </>
              )}
            </>
          }
        />
      )}
    </div>
  );
}

/** What a kit is about, and what came with it. */
function KitCover({ kit }: { kit: BrandKit }) {
  const site = siteOf(kit);
  // A kit read from a site gives "Read from example.com · 5 colours · 1 font"; without a site the
  // line begins with the counts.
  const facts = [...(site ? [`Read from ${site}`] : []), ...kitContents(kit)];
  return (
    <div className="max-w-[62ch] select-text">
      {kit.doc?.spec?.description && <p className="text-body text-ink-2">{kit.doc.spec.description}</p>}
      <p className="text-tool text-ink-3">{facts.join(' · ')}</p>
    </div>
  );
}

const column = 'flex min-h-0 flex-1 flex-col';

function EditToggle({ isEditing, onChange }: { isEditing: boolean; onChange: (isEditing: boolean) => void }) {
  return (
    <Button
      size="home"
      aria-pressed={isEditing}
      icon={<Icon name={isEditing ? 'check' : 'edit'} size={15} />}
      onClick={() => onChange(!isEditing)}
    >
      {isEditing ? 'Done' : 'Edit'}
    </Button>
  );
}

interface UseKitProps {
  kit: BrandKit;
  busy: boolean;
  onUse: (kitId: string) => void;
}

/** The person has looked over what was found. */
function UseKit({ busy, kit, onUse }: UseKitProps) {
  const id = kit.brand_kit_id;
  const isChosen = useProjectKit(null).id === id;
  const why = whyBlocked(kit);
  // The kit is finished first and handed to onUse only if that succeeds. The id is fixed at the
  // time of the click, so it is this kit that is used even if another has been opened during the
  // wait.
  return (
    <Button
      kind="go"
      size="home"
      disabled={busy}
      blocked={why && blockedWords[why]}
      onClick={() => void finishKit().then((isReady) => isReady && onUse(id))}
    >
      {isChosen ? 'Looks good' : 'Use this kit'}
    </Button>
  );
}
