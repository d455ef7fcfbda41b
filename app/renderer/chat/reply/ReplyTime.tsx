/*
 * Shows a moment of the film as a chip with a small preview of its frame. A press marks the chip
 * as current and hands the seconds to the chat's seek function; the preview asks the desktop for
 * its picture when it mounts.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useId, useState } from 'react';
import { create } from 'zustand';
import { usePlayer } from '../../studio/FilmContext.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';

/**
 * Shared by the chips of all replies, so at most one is current. It stays so until another is
 * pressed.
 */
const useCurrent = create<{ chip: string | null }>(() => ({ chip: null }));
const [peekWidth, peekHeight] = [208, 168];

/** A moment that the agent speaks of: pointer and keys see it, a press goes there. */
export function ReplyTime({ seconds }: { seconds: Seconds }) {
  const { onSeek } = useChatPlace();
  // The id belongs to the chip, not to the moment: two chips for 0:04 are not marked together.
  const id = useId();
  const isCurrent = useCurrent(({ chip }) => chip === id);
  function go() {
    useCurrent.setState({ chip: id });
    onSeek(seconds);
  }
  return (
    <Tooltip glance delay={350} side="top" label={<ReplyPeek seconds={seconds} />}>
      <span data-reply-time={seconds} className="reply-time comment-chip">
        <TimeChip seconds={seconds} label={`Play from ${filmTime(seconds)}`} current={isCurrent} onSeek={go} />
      </span>
    </Tooltip>
  );
}

/** Drawn only while it shows, and so is its picture asked for. */
function ReplyPeek({ seconds }: { seconds: Seconds }) {
  const { project } = useChatPlace();
  const { height, width } = usePlayer(({ size }) => size);
  const [picture, setPicture] = useState<string | null>(null);
  useEffect(() => {
    // A frame that arrives after the preview has closed or moved to another moment is dropped.
    let isClosed = false;
    desktop.scrubber
      .hoverFrame(project.path, seconds, 'small')
      .then((frame) => isClosed || setPicture(frame), console.warn);
    return () => void (isClosed = true);
  }, [project.path, seconds]);
  // The longer side decides: a film of 1920 × 1080 is scaled to 208 × 117. The box has its size
  // before the picture comes, so nothing jumps.
  const scale = width >= height ? peekWidth / width : peekHeight / height;
  return (
    <span aria-hidden data-reply-peek className="figures block pt-1 text-center">
      <span
        className="mb-0.5 block overflow-hidden rounded-clip bg-stage"
        style={{ width: Math.round(width * scale), height: Math.round(height * scale) }}
      >
        {picture && <img alt="" src={picture} className="size-full" />}
      </span>
      {filmTime(seconds)}
    </span>
  );
}
