/*
 * Shows a library video with its moments as cuts and hands the chosen stretch to the prompt. The
 * picked index points into one row of blocks, the moments first and then the cuts kept by hand,
 * while the player holds the cut on screen. Choosing a block goes through pick, which moves the
 * cut there and seeks; changing the cut by hand goes through byHand, which clears the pick. At the
 * end use takes the picked block, or else the player's cut, closes and calls onUse.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { clockDuration, filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useMemo, useRef, useState, type KeyboardEvent } from 'react';
import { type LibraryVideo, useMomentHome } from '../../composer/ideas/libraryVideos.ts';
import { type OpenedVideo, useClipVideo } from './ClipVideoHost.tsx';
import type { Cut } from './cut.ts';
import { CutBlocks } from './CutBlocks.tsx';
import type { CutCarrier } from './CutSelection.tsx';
import { CutsTimeline } from './CutsTimeline.tsx';
import { DialogVideoStage, StageArrows } from './DialogVideoStage.tsx';
import { animateCut, useCutPlayer } from './useCutPlayer.ts';
import { VideoDialogFrame } from './VideoDialogFrame.tsx';

const seconds = (time: number) => Math.round(time * 100) / 100;

/** The whole video that a moment was cut from: one stretch of it, or all, goes into the prompt. */
export function ClipVideoDialog({ moment, onUse }: OpenedVideo) {
  const home = useMomentHome(moment);
  // The key gives another moment a fresh dialog, so that no picked block or kept cut is carried
  // over from the one before.
  return home && <OpenVideo key={moment} {...home} onUse={onUse} />;
}

interface OpenVideoProps extends Pick<OpenedVideo, 'onUse'> {
  video: LibraryVideo;
  /** The moment that it was opened from. */
  index: number;
}

function OpenVideo({ index, onUse, video }: OpenVideoProps) {
  const { clip, id, moments, still, title } = video;
  // Milliseconds become seconds here, and ranks count from 1: the third moment without a name is
  // called Moment 3 and has rank 3.
  const ofVideo = useMemo(
    () =>
      moments.map(({ endMs, startMs, title: name }, at): Cut => ({
        from: startMs / 1000,
        to: endMs / 1000,
        title: name || `Moment ${at + 1}`,
        rank: at + 1,
      })),
    [moments],
  );
  // Closing only turns this off. The store is emptied in onClosed, so the dialog is still mounted
  // while it fades out.
  const [open, setOpen] = useState(true);
  const [own, setOwn] = useState<readonly Cut[]>([]);
  const blocks = [...ofVideo, ...own];
  const [picked, setPicked] = useState(index);
  const player = useCutPlayer(ofVideo[index]!);
  const { cut, duration, live, setCut } = player;
  const calm = useReducedMotion();
  const list = useRef<HTMLUListElement>(null);
  // Starts as a function that does nothing, so that pick and byHand can call it before anything
  // has moved.
  const stopMoving = useRef(() => {});
  const close = () => setOpen(false);

  function pick(next: number) {
    setPicked(next);
    stopMoving.current();
    // The move before must be stopped first, or two of them would pull at the same cut.
    stopMoving.current = animateCut(player, blocks[next]!, calm);
    player.seek(blocks[next]!.from);
  }
  function byHand(next: Cut) {
    stopMoving.current();
    // -1 finds no block, so use falls back to the player's cut.
    setPicked(-1);
    setCut(next);
  }
  function use() {
    // The cut may still be on its way there.
    const { from, to } = blocks[picked] ?? cut;
    // A whole video goes out without from and to. This compares the unrounded times; only what is
    // sent is rounded, 12.3456 to 12.35.
    const isWhole = duration !== null && from === 0 && to === duration;
    close();
    onUse({ t: 'film', id, name: title, ...(!isWhole && { from: seconds(from), to: seconds(to) }), video: clip! });
  }
  // The grip has captured the pointer during a drag, so the list is found by the point and not by
  // events of its own.
  const isOverList = (x: number, y: number) => list.current!.contains(document.elementFromPoint(x, y));
  /** A cut that is pulled down stays among the blocks, to be compared with others. */
  const carrier: CutCarrier = {
    move: (x, y) => list.current!.toggleAttribute('data-over', isOverList(x, y)),
    drop(x, y) {
      list.current!.removeAttribute('data-over');
      // A cancelled drag arrives as -1, -1 and keeps nothing.
      if (x < 0 || !isOverList(x, y)) return;
      // Read from live, because a drag holds on to the carrier of the render in which it began.
      // Rank 0 belongs to no moment, as theirs start at 1.
      const kept = { ...live.current.cut, title: '', rank: 0 };
      setOwn((before) => [...before, kept]);
      // The index that the new cut gets: with five blocks before it, 5.
      setPicked(blocks.length);
    },
  };
  function takeWhole() {
    byHand({ from: 0, to: duration!, title: '', rank: 0 });
    // No drag ends here that would release the player, so it is done at once.
    player.release();
  }
  function press(event: KeyboardEvent) {
    const wanted = Number(event.key);
    // Digits reach the moments only, not the kept cuts: 3 picks index 2. Letters give NaN and a
    // space gives 0, so both pass through, as do shortcuts with Ctrl or Meta.
    if (!Number.isInteger(wanted) || wanted < 1 || !ofVideo[wanted - 1] || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    pick(wanted - 1);
  }
  return (
    <VideoDialogFrame
      name={title}
      open={open}
      onClose={close}
      onClosed={() => useClipVideo.setState({ opened: null })}
      onKeyDown={press}
      // The button that opened it is there only while somebody turns to its card.
      cameFrom={() => document.querySelector(`[data-clip-card="moment:${CSS.escape(moments[index]!.id)}"] button`)}
    >
      <DialogVideoStage
        clip={clip}
        still={still}
        player={player}
        startMs={moments[index]!.startMs}
        onReady={() => animateCut(player, blocks[picked] ?? cut, true)}
      >
        <StageArrows
          canPrev={picked > 0}
          canNext={picked < blocks.length - 1}
          onPrev={() => pick(picked - 1)}
          onNext={() => pick(picked + 1)}
        />
      </DialogVideoStage>
      {clip && (
        <CutsTimeline
          moments={ofVideo}
          clip={clip}
          still={still}
          player={player}
          carrier={carrier}
          onCut={byHand}
          onMoment={pick}
        />
      )}
      <div className="flex items-center gap-2">
        <IconButton label="Back to the ideas" onClick={close}>
          <Icon name="chevronLeft" />
        </IconButton>
        <div className="min-w-0 flex-1">
          <h2 className="truncate font-strong">{title}</h2>
          <p className="figures text-tool text-ink-3">{clockDuration(duration)}</p>
        </div>
        {clip && (
          <>
            <Button disabled={duration === null} onClick={takeWhole}>
              Whole video
            </Button>
            <Button kind="solid" size="home" icon={<Icon name="remix" />} disabled={duration === null} onClick={use}>
              Use {filmTime(cut.from)} to {filmTime(cut.to)}
            </Button>
          </>
        )}
      </div>
      {clip && <CutBlocks clip={clip} still={still} blocks={blocks} picked={picked} onPick={pick} list={list} />}
    </VideoDialogFrame>
  );
}
