import { dialogOpen, holdsDialog } from './openSurfaces.ts';

/** Calls back whenever a dialog may have opened or closed; ask `dialogOpen` then. Returns the stop. */
export function watchDialogs(changed: () => void): () => void {
  let open = dialogOpen();
  const observer = new MutationObserver((batch) => {
    // While one is open every batch counts, or its closing would be missed.
    if (!open && !batch.some(mayOpen)) return;
    open = dialogOpen();
    changed();
  });
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['open', 'aria-modal', 'role'],
  });
  return () => observer.disconnect();
}

function mayOpen(change: MutationRecord): boolean {
  return change.type === 'attributes' || [...change.addedNodes].some(holdsDialog);
}
