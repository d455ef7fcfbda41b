interface Surface {
  name: string;
  /** Must close it; called when another surface opens or the person presses outside. */
  close: () => void;
  /** Selector of everything that counts as inside. */
  within: string;
  /** While it answers true nothing else may open, as with words typed but not sent. */
  held?: () => boolean;
}

let open: Surface | undefined;

/** One floating surface at a time. Answers how to let go of the place, or nothing while another one is held. */
export function openSurface(surface: Surface): (() => void) | undefined {
  if (open?.held?.()) return undefined;
  open?.close();
  open = surface;
  document.addEventListener('pointerdown', closeOutside, true);
  return () => {
    if (open !== surface) return;
    open = undefined;
    document.removeEventListener('pointerdown', closeOutside, true);
  };
}

export function mayOpenSurface(name: string): boolean {
  return !open || open.name === name || !open.held?.();
}

export function isSurfaceOpen(name: string): boolean {
  return open?.name === name;
}

function closeOutside({ target }: Event) {
  if (open && !open.held?.() && !(target as Element).closest(open.within)) open.close();
}
