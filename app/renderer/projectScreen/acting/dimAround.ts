const look =
  'pointer-events-none fixed z-(--layer-flight) rounded-panel opacity-0 shadow-[0_0_0_200vmax_var(--scrim)] transition-opacity duration-(--time-move) data-on:opacity-40';
/** Until it has faded. Milliseconds. */
const FADE = 400;

/** Takes some light from the window around what an agent changes. Whoever writes meanwhile keeps theirs. Returns its end. */
export function dimAround(selector: string): () => void {
  const target = document.querySelector(selector);
  if (!target || document.activeElement?.matches('input, textarea, [contenteditable]')) return () => {};
  const { height, left, top, width } = target.getBoundingClientRect();
  const light = document.createElement('i');
  light.ariaHidden = 'true';
  light.dataset.dimmed = '';
  light.className = look;
  Object.assign(light.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
  document.body.append(light);
  requestAnimationFrame(() => light.toggleAttribute('data-on', true));
  return () => {
    light.toggleAttribute('data-on', false);
    setTimeout(() => light.remove(), FADE);
  };
}
