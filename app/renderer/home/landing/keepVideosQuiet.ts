/** Videos of a part that nobody sees stand still, also those that would begin by themselves. Answers how to let them go. */
export function keepVideosQuiet(part: HTMLElement): () => void {
  for (const video of part.querySelectorAll('video')) video.pause();
  // `play` does not bubble.
  const hush = ({ target }: Event) => target instanceof HTMLVideoElement && target.pause();
  part.addEventListener('play', hush, true);
  return () => {
    part.removeEventListener('play', hush, true);
    for (const video of part.querySelectorAll('video')) if (video.autoplay) video.play().catch(() => {});
  };
}
