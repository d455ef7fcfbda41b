interface OpenSurface {
  name: string;
  /** The surface's own areas: a press outside them closes it. */
  areas: string;
  /** The registry has closed it; the owner clears what it shows. */
  onClose: () => void;
}

/**
 * One floating surface at a time, such as a comment box or the slot of a new clip. What the person has begun to write
 * holds its surface: nothing else may open until it is sent or given up, and a press outside leaves it open.
 */
export function createSurfaceRegistry() {
  let current: OpenSurface | undefined;
  let held = false;

  function onPress({ target }: Event) {
    if (current && !held && !(target instanceof Element && target.closest(current.areas))) close();
  }
  function close() {
    const closed = current;
    forget();
    closed?.onClose();
  }
  function forget() {
    current = undefined;
    held = false;
    document.removeEventListener('pointerdown', onPress, true);
  }

  return {
    mayOpen: (name: string) => !held || current?.name === name,
    isOpen: (name: string) => current?.name === name,
    isHeld: (name: string) => held && current?.name === name,
    /** Closes what is open and takes its place. False, and nothing changes, while another surface is held. */
    open(surface: OpenSurface): boolean {
      if (!this.mayOpen(surface.name)) return false;
      if (current && current.name !== surface.name) close();
      current = surface;
      document.addEventListener('pointerdown', onPress, true);
      return true;
    },
    /** Tells whether the surface holds something that must not be lost. */
    hold(name: string, hasContent: boolean) {
      if (current?.name === name) held = hasContent;
    },
    /** The owner has closed the surface itself. */
    release(name: string) {
      if (current?.name === name) forget();
    },
  };
}
