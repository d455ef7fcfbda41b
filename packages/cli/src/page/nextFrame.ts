const channel = new MessageChannel();
const askForFrame = requestAnimationFrame.bind(window);

/** Resolves once the page has been laid out and, where that was needed, painted. */
export function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    channel.port1.onmessage = () => resolve();
    askForFrame(() => channel.port2.postMessage(null));
  });
}

/**
 * This browser gives frames as fast as they are asked for, so a script that always asks for the next one, as timeline
 * libraries do, would keep a core busy for nothing. From the first `during` on, scripts get frames only during such work.
 */
export function holdFrames() {
  const asked = new Map<number, FrameRequestCallback>();
  let last = 0;
  let isHeld = false;
  let isComing = false;
  const ask = () => {
    if (isHeld || isComing || asked.size === 0) return;
    isComing = true;
    askForFrame((time) => {
      isComing = false;
      for (const id of [...asked.keys()]) {
        const callback = asked.get(id);
        asked.delete(id);
        try {
          callback?.(time);
        } catch (failure) {
          reportError(failure);
        }
      }
    });
  };
  window.requestAnimationFrame = (callback) => {
    asked.set((last += 1), callback);
    ask();
    return last;
  };
  window.cancelAnimationFrame = (id) => void asked.delete(id);

  return async function during<Result>(work: () => Promise<Result>): Promise<Result> {
    isHeld = false;
    ask();
    try {
      return await work();
    } finally {
      isHeld = true;
    }
  };
}
