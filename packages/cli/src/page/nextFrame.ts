const channel = new MessageChannel();
const askForFrame = requestAnimationFrame.bind(window);

/** Resolves once the page has been laid out and, where that was needed, painted. */
export function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    channel.port1.onmessage = () => resolve();
    askForFrame(() => channel.port2.postMessage(null));
  });
}
