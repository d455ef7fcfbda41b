/** The field goes to the middle and is taken in; what stood around it fades. Answers the running animations. */
export function launchStartField(field: HTMLElement, screen: HTMLElement, still: boolean): Animation[] {
  // Keeps the last keyframe in force after the end; otherwise everything would jump back into
  // view.
  const stays = { fill: 'forwards' } as const;
  const fade = (element: Element, duration: number) =>
    element.animate({ opacity: [1, 0] }, { ...stays, duration, easing: 'ease-out' });
  const fades = [...screen.querySelectorAll('[data-start-fade]')].map((element) => fade(element, 350));
  // Without motion the field only fades where it stands.
  if (still) return [...fades, fade(field, 300)];
  const go = field.querySelector('[data-start-go]');
  const [own, around] = [field.getBoundingClientRect(), screen.getBoundingClientRect()];
  // From the field's centre to 12px above the screen's: centres at 200 and 400 give a way of
  // 188px.
  const rise = around.top + around.height / 2 - 12 - (own.top + own.height / 2);
  const there = `translateY(${rise}px) scale(0.91)`;
  // The offset counts eased progress: 70% goes on the way there, the rest on fading in place.
  const flight = field.animate(
    [
      { transform: 'none', opacity: 1 },
      { transform: there, opacity: 1, offset: 0.7 },
      { transform: there, opacity: 0 },
    ],
    { ...stays, duration: 650, easing: 'cubic-bezier(0.65, 0, 0.35, 1)' },
  );
  return [...fades, ...(go ? [fade(go, 180)] : []), flight];
}
