/** A hidden page is given no frames. Milliseconds. */
const LONGEST_FRAME = 100;

/** Resolves when what the page holds now has been handed to the screen. */
export function painted(page: Window): Promise<void> {
  return new Promise((resolve) => {
    const timer = page.setTimeout(resolve, LONGEST_FRAME);
    page.requestAnimationFrame(() =>
      page.requestAnimationFrame(() => {
        page.clearTimeout(timer);
        resolve();
      }),
    );
  });
}
