/**
 * Lets one surface at a time hold the composer; the latest claim wins.
 */
let holder: { surface: string; release: () => void } | undefined;

/** Answers how to give the place up again. */
export function claimComposer(surface: string, release: () => void): () => void {
  const [before, mine] = [holder, { surface, release }];
  holder = mine;
  if (before && before.surface !== surface) before.release();
  return () => {
    // An earlier claimant that gives up late must not clear the newer claim.
    if (holder === mine) holder = undefined;
  };
}

export function focusComposer(): void {
  document.querySelector<HTMLElement>('[data-composer] [data-message] .chat-input')?.focus();
}
