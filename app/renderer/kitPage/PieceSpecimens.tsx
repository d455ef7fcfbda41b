/*
 * Stacks the larger building blocks as a run of sections: rows, tiles, timeline clips, a run card,
 * composers and notices. Nearly all of it is fixed markup without React state of its own, so a
 * look such as chosen, missing or locked is set by a prop on the sample. Hover and focus looks are
 * requested through a data-preview-state attribute, since they would otherwise need a real pointer
 * or keyboard. The longer sections are separate components placed between the inline ones, and
 * their order in the main component is the order on the page. The one hook in use belongs to the
 * project list.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { SendButton } from '@vantora/kit/controls/SendButton.tsx';
import { StopButton } from '@vantora/kit/controls/StopButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import { Notice } from '@vantora/kit/panels/Notice.tsx';
import { PanelFooter } from '@vantora/kit/panels/PanelFooter.tsx';
import { StatusCard } from '@vantora/kit/panels/StatusCard.tsx';
import { BrokenPart } from '@vantora/kit/pieces/BrokenPart.tsx';
import { ChangeRow } from '@vantora/kit/pieces/ChangeRow.tsx';
import { ClipBody } from '@vantora/kit/pieces/ClipBody.tsx';
import { CommentPin } from '@vantora/kit/pieces/CommentPin.tsx';
import { ComposerBox } from '@vantora/kit/pieces/ComposerBox.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { ListRow } from '@vantora/kit/pieces/ListRow.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { RunStep } from '@vantora/kit/pieces/RunStep.tsx';
import { RunThread } from '@vantora/kit/pieces/RunThread.tsx';
import { ScrubBar } from '@vantora/kit/pieces/ScrubBar.tsx';
import { Thumb } from '@vantora/kit/pieces/Thumb.tsx';
import { TreeRow } from '@vantora/kit/pieces/TreeRow.tsx';
import { ChromeIsland } from '@vantora/kit/popups/ChromeIsland.tsx';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import { pictures } from './samplePictures.ts';
import { Section } from './Specimens.tsx';

/**
 * Stands in wherever a piece is given a callback, such as sending, stopping, dismissing or
 * seeking. Pressing those controls changes nothing in this module.
 */
const nothing = () => {};

/**
 * Returns a fragment, so the sections become direct children of whatever renders this and take
 * their spacing from there. The helpers are function declarations further down and are hoisted, so
 * they can be used here before they appear.
 */
export function PieceSpecimens() {
  // The tiles with a picture pass src, while the making and missing ones pass a state and no src.
  // In the composers, the send button's empty flag is set by hand and has to agree with the box:
  // the first shows only a grey prompt and passes true, the second holds text and passes false.
  // The third swaps the send button for a stop button.
  return (
    <>
      <Rows />
      <Section title="Tiles" words="The picture is the tile: no frame, no card.">
        <div className="grid grid-cols-5 gap-3.5">
          <PictureTile src={pictures.night} bottomRight={<Badge tone="picture">0:21</Badge>} />
          <PictureTile src={pictures.citrus} bottomRight={<Badge tone="onPicture">+ Chat</Badge>} />
          <PictureTile src={pictures.sea} chosen topLeft={<Badge tone="picture">In video</Badge>} />
          <PictureTile state="making" />
          <PictureTile state="missing" />
        </div>
      </Section>
      <Clips />
      <Section title="Run card" words="One thread. A knot is done, the diamond is now.">
        <div className="grid grid-cols-2 gap-5">
          <RunThread>
            <RunStep state="done" time="6 s">
              Read the film and its 9 scenes
            </RunStep>
            <RunStep state="done" time="11 s">
              Ran 4 commands
            </RunStep>
            <RunStep state="failed" time="2 s">
              Could not read wake.mov
            </RunStep>
            <RunStep state="now" time="0:24">
              Writing Timetable card
            </RunStep>
          </RunThread>
          <div className="text-read">
            <ChangeRow
              picture={pictures.dawn}
              title="First boat"
              detail="Title now starts at 0:04"
              time="0:31"
              onPress={nothing}
            />
            <p className="my-2 leading-[21px]">
              The title waits for open water at <TimeChip seconds={4.1} onSeek={nothing} />.
            </p>
          </div>
        </div>
      </Section>
      <Section title="Composer" words="Empty, writing, and while an agent works.">
        <div className="grid grid-cols-3 gap-4">
          <ComposerBox foot={<ComposerFoot end={<SendButton empty onSubmit={nothing} />} />}>
            <span className="text-ink-3">Ask for a change</span>
          </ComposerBox>
          <ComposerBox
            data-preview-state="focus"
            foot={<ComposerFoot end={<SendButton empty={false} onSubmit={nothing} />} />}
          >
            Slower ending
          </ComposerBox>
          <ComposerBox foot={<ComposerFoot end={<StopButton onStop={nothing} />} />}>
            <span className="text-ink-3">Add to what it is doing</span>
          </ComposerBox>
        </div>
      </Section>
      <Places />
    </>
  );
}

/**
 * The shared foot of the three composers, with the last button left to the caller. It returns a
 * fragment, so the buttons sit directly in the container that receives them. The empty flex-1 span
 * takes up the free width when that container is a flex row, which pushes Speak and the end button
 * to the far side.
 */
function ComposerFoot({ end }: { end: React.ReactNode }) {
  return (
    <>
      <IconButton label="Add">
        <Icon name="plus" size={17} />
      </IconButton>
      <span className="flex-1" />
      <IconButton label="Speak">
        <Icon name="microphone" />
      </IconButton>
      {end}
    </>
  );
}

/**
 * Two lists side by side. The left one is a listbox with roving props from the hook, and its rows
 * carry data-rove and the option role. The right one is a plain tree without either.
 */
function Rows() {
  // Typed for the div it is spread on, which must be the element that wraps the rows. It is spread
  // before role and aria-label, so those two written values win if the hook returns the same keys.
  const roving = useRoving<HTMLDivElement>();
  // Selection is written twice on each project row: aria-selected for assistive technology and
  // chosen for the look. Exactly one row sets both, and they have to move together. In the tree,
  // folders pass open as true or false, while files leave it out and pass a depth of 1. Depth is
  // given by hand because the rows are flat siblings, not nested elements, so a file belongs to
  // the folder above it by order alone.
  return (
    <Section title="Rows" words="Hover is a tint, the chosen row a stronger one. No lines between rows.">
      <div className="grid grid-cols-2 gap-5">
        <div {...roving} role="listbox" aria-label="Projects">
          <ListRow data-rove role="option" aria-selected={false}>
            <Thumb src={pictures.citrus} />
            <span className="min-w-0 flex-1 truncate">Kiln Day</span>
            <Count>2 h</Count>
          </ListRow>
          <ListRow data-rove role="option" aria-selected={false} data-preview-state="hover">
            <Thumb src={pictures.sea} />
            <span className="min-w-0 flex-1 truncate">How tides work</span>
            <Icon name="pin" size={15} />
            <Icon name="more" size={15} />
          </ListRow>
          <ListRow data-rove role="option" aria-selected chosen>
            <Thumb src={pictures.dawn} />
            <span className="min-w-0 flex-1 truncate">First boat to Holm</span>
            <LiveDiamond />
          </ListRow>
          <ListRow data-rove role="option" aria-selected={false}>
            <Thumb src={pictures.night} />
            <span className="min-w-0 flex-1 truncate">Crew portraits: Ingrid</span>
            <Badge tone="waiting">Asks you</Badge>
          </ListRow>
          <ListRow data-rove role="option" aria-selected={false} missing>
            <Thumb />
            <span className="min-w-0 flex-1 truncate">Old showreel</span>
            <Count>Missing</Count>
          </ListRow>
        </div>
        <div>
          <TreeRow open>
            <Icon name="folder" size={15} />
            <span className="min-w-0 flex-1 truncate">Footage</span>
            <Count>6</Count>
          </TreeRow>
          <TreeRow depth={1}>
            <Icon name="film" size={15} />
            <span className="min-w-0 flex-1 truncate">harbour-0611.mov</span>
            <Count>0:14</Count>
          </TreeRow>
          <TreeRow depth={1} chosen>
            <Icon name="film" size={15} />
            <span className="min-w-0 flex-1 truncate">wake-stern.mov</span>
            <Count>0:09</Count>
          </TreeRow>
          <TreeRow depth={1} data-preview-state="hover">
            <Icon name="image" size={15} />
            <span className="min-w-0 flex-1 truncate">lighthouse.png</span>
            <Icon name="plus" size={14} />
          </TreeRow>
          <TreeRow open={false}>
            <Icon name="folder" size={15} />
            <span className="min-w-0 flex-1 truncate">Sound</span>
            <Count>3</Count>
          </TreeRow>
        </div>
      </div>
    </Section>
  );
}

/**
 * Shared by both clip rows so that their columns line up. It has six columns, and each row holds
 * exactly six clips. A seventh would wrap onto a second grid line while the height of the track
 * stays fixed, so the column count has to change along with the clips.
 */
const track = 'mb-2 grid h-10 grid-cols-6 gap-[5px] rounded-control bg-sunk p-[3px]';

/**
 * The first track has one clip of each kind used here, and the second shows states such as chosen,
 * hidden, locked and too loud. The drawn content inside the video and sound clips is absolutely
 * positioned, so it does not affect the size of the clip.
 */
function Clips() {
  // The video clip repeats one picture three times as its frames, with flex-none so that a narrow
  // clip does not squeeze them, and with an empty alt because they are decoration. On the scrub
  // bar, the cast to object is needed because React's style type has no key for the custom
  // property --at. The pins and the accent range are placed in percent, so they keep their
  // relative place when the bar changes width.
  return (
    <Section title="Timeline clips" words="Colour says the kind and stays low, so that the film keeps the light.">
      <div className={track}>
        <ClipBody kind="video" name="Harbour">
          <span className="absolute inset-x-0 top-[15px] bottom-0 flex">
            {[0, 1, 2].map((frame) => (
              <img key={frame} alt="" src={pictures.dawn} className="h-full w-[58px] flex-none object-cover" />
            ))}
          </span>
        </ClipBody>
        <ClipBody kind="picture" name="Lighthouse still" />
        <ClipBody kind="text" name="First boat" />
        <ClipBody kind="sound">
          <svg viewBox="0 0 100 30" preserveAspectRatio="none" className="absolute inset-0 size-full stroke-current">
            {Array.from({ length: 40 }, (_, bar) => {
              // Half the length of a bar, drawn equally above and below the middle line at 15. The
              // absolute sine runs from 0 to 1, so the result stays between 5 and 14 and the bar
              // between 1 and 29, inside the 30 units of the viewBox. Raising the 9 above 10 could
              // push peaks past the edge. A sine is used instead of random numbers, so the shape
              // is the same on every render.
              const height = 5 + Math.abs(Math.sin(bar * 0.7)) * 9;
              // Starts at the top of the bar and draws straight down by twice the half height. Bar
              // 0 has height 5 and gives "M1 10v10"; bar 2 has a height of about 13.87, so it
              // starts at x 6, y 1.13 and runs down 27.74. The last bar, 39, lands at x 98.5, so
              // all 40 fit the width of 100. The svg does not keep its aspect ratio, so the bars
              // stretch with the clip. The index is a sound key because the list has a fixed
              // length and order.
              return <path key={bar} strokeWidth="1.4" d={`M${1 + bar * 2.5} ${15 - height}v${height * 2}`} />;
            })}
          </svg>
        </ClipBody>
        <ClipBody kind="caption" name="There is always" />
        <ClipBody kind="composition" name="Timetable card" />
      </div>
      <div className={track}>
        <ClipBody kind="text" name="Chosen" chosen />
        <ClipBody kind="text" name="Hover" data-preview-state="hover" />
        <ClipBody kind="text" name="Hidden" hidden />
        <ClipBody kind="composition" name="Being made" making />
        <ClipBody kind="text" name="Locked" locked />
        <ClipBody kind="sound" tooLoud />
      </div>
      <ChromeIsland chrome="night" className="rounded-panel bg-stage px-4 py-2.5 text-ink">
        <ScrubBar style={{ '--at': '34%' } as object}>
          <i className="absolute top-[5px] left-[52%] h-2 w-[14%] rounded-[3px] bg-accent/40" />
          <CommentPin className="top-px left-[72%]" aria-label="Comment 1">
            1
          </CommentPin>
          <CommentPin status="in_progress" className="top-px left-[86%]" aria-label="Comment 2">
            2
          </CommentPin>
        </ScrubBar>
      </ChromeIsland>
    </Section>
  );
}

/**
 * Messages that tell the reader something, from short notices to a dialog footer. The notices get
 * a dismiss handler that does nothing, so they stay on the page, and their action buttons have no
 * handler at all.
 */
function Places() {
  // The two footer actions are plain objects with a key, a label and a run function, not elements,
  // so PanelFooter draws the buttons itself. Only the primary one sets starts. The shimmer bars
  // sit in a flex row, where the first has a fixed width and the second fills the rest.
  return (
    <Section title="Notices, dialogs, empty places" words="Say what happened, then what to do.">
      <div className="grid grid-cols-2 gap-5">
        <div className="flex flex-col gap-3">
          <Notice tone="done" onDismiss={nothing} actions={<TextButton>Undo</TextButton>}>
            #2 resolved and off the bar
          </Notice>
          <Notice tone="failed" onDismiss={nothing} actions={<TextButton>Change folder</TextButton>}>
            The export folder is full. Free some space and try again.
          </Notice>
          <EmptyPlace
            zibbo
            title="Drop videos, images or audio"
            actions={
              <>
                <Button kind="line">Import files</Button>
                <Button>New folder</Button>
              </>
            }
          >
            Your files for this project live here.
          </EmptyPlace>
        </div>
        <div className="flex flex-col gap-3">
          <StatusCard
            badge="clock"
            tone="waiting"
            title="Waiting for review"
            actions={<Button kind="line">Open the page</Button>}
            footnote="Sent 2 hours ago"
          >
            Ingrid has the link. Nothing is published before she answers.
          </StatusCard>
          <span className="flex items-center gap-2">
            <Shimmer className="h-6 w-10 rounded-control" />
            <Shimmer className="h-3 flex-1 rounded-control" />
          </span>
          <BrokenPart onAction={nothing} />
          <PanelFooter
            head="3 cuts chosen"
            sub="Takes about 2 minutes"
            back={{ key: 'back', label: 'Back', run: nothing }}
            primary={{ key: 'make', label: 'Make them', run: nothing, starts: true }}
          />
        </div>
      </div>
    </Section>
  );
}
