/** Screen pixels that stay free on both sides of the logo. */
const GAP = 16;

/**
 * The logo keeps the header's middle as long as the film's name and the buttons leave it room: its word goes first, then its
 * sign. Their place is read and not shared with it, so that a long name is cut off only where the buttons begin.
 */
export function fitHeaderLogo(header: HTMLElement): () => void {
  const [name, buttons, logo] = header.children as unknown as [HTMLElement, HTMLElement, HTMLElement];
  function fit() {
    const { left, width } = header.getBoundingClientRect();
    const middle = left + width / 2;
    const half = Math.min(middle - name.getBoundingClientRect().right, buttons.getBoundingClientRect().left - middle);
    const fits = () => logo.offsetWidth / 2 + GAP <= half;
    logo.dataset.fit = 'word';
    if (fits()) return;
    logo.dataset.fit = 'sign';
    if (!fits()) logo.dataset.fit = 'none';
  }
  const sizes = new ResizeObserver(fit);
  for (const element of [header, name, buttons]) sizes.observe(element);
  return () => sizes.disconnect();
}
