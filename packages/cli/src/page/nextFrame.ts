const channel = new MessageChannel();

/** Resolves once the page has been laid out and, where that was needed, painted. */
export function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    channel.port1.onmessage = () => resolve();
    requestAnimationFrame(() => channel.port2.postMessage(null));
  });
}
