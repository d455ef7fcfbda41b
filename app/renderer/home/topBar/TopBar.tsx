/*
 * Lays out Home's top bar in three columns: logo, title and the buttons that the app's parts
 * supply. After mounting, `keepTitleFree` measures these elements, asks `roomInBar` what has to
 * give way, and writes the answer back as attributes and `hidden`, past React's state. It measures
 * again when the bar, title or button column changes size and when buttons are added or removed.
 */
import { useLayoutEffect, useRef } from 'react';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';
import { PanelBoundary } from '../../frame/screens/PanelBoundary.tsx';
import { VantoraMark } from '../../frame/VantoraMark.tsx';
import { HeroTitle } from './HeroTitle.tsx';
import { roomInBar } from './roomInBar.ts';

export function TopBar() {
  const { topBar } = useAppParts();
  const bar = useRef<HTMLElement>(null);
  // A layout effect measures before the first paint, so the bar is not seen overfull first.
  useLayoutEffect(() => keepTitleFree(bar.current!), []);
  return (
    <header
      ref={bar}
      data-home-topbar
      role="banner"
      aria-label="Vantora"
      className="drag-region clear-of-buttons-right grid h-[84px] flex-none grid-cols-[minmax(0,1fr)_auto_minmax(0,1fr)] items-center low:h-16"
    >
      <span data-logo className="flex [&_b]:transition-opacity data-gives:[&_b]:opacity-0">
        <VantoraMark size={26} />
      </span>
      <HeroTitle />
      <div data-bar-buttons className="no-drag flex justify-end gap-0.5">
        {Object.entries(topBar).map(([name, Action]) => (
          <PanelBoundary key={name} name={name} quiet>
            <Action />
          </PanelBoundary>
        ))}
      </div>
    </header>
  );
}

/** The window may be so narrow that the logo and the buttons would reach the title. */
function keepTitleFree(bar: HTMLElement): () => void {
  // Relies on the order of the children in `TopBar` and on the mark being followed by its word
  // inside the logo; change the markup and this together.
  const [logo, title, end] = [...bar.children] as [HTMLElement, HTMLElement, HTMLElement];
  const [mark, word] = [...logo.firstElementChild!.children] as [SVGElement, HTMLElement];
  function fit() {
    // The kinds of films go together.
    const buttons = [
      ...end.querySelectorAll<HTMLElement>('[data-new-home-tabs], :is(a, button):not([data-new-home-tabs] *)'),
    ];
    // A hidden button measures 0, so all are shown again before the widths are read.
    for (const button of buttons) button.hidden = false;
    const { foldsLabels, hidesWord, shown } = roomInBar({
      side: title.offsetLeft - logo.offsetLeft,
      mark: mark.clientWidth + 7,
      word: word.offsetWidth,
      buttons: buttons.map((button) => {
        const label = button.querySelector<HTMLElement>('[data-folds]');
        // `icon` is the button without its label as now drawn, plus a gap of 2; `label` takes
        // `scrollWidth`, the width of the content even where the box is narrower.
        return { icon: button.offsetWidth + 2 - (label?.offsetWidth ?? 0), label: label?.scrollWidth ?? 0 };
      }),
    });
    logo.toggleAttribute('data-gives', hidesWord);
    end.toggleAttribute('data-labels-fold', foldsLabels);
    for (const [place, button] of buttons.entries()) button.hidden = place >= shown;
  }
  const sizes = new ResizeObserver(fit);
  for (const element of [bar, title, end]) sizes.observe(element);
  // Buttons come and go with what they lead to.
  const changes = new MutationObserver(fit);
  // Attributes are not observed, so the `hidden` that `fit` sets does not call it again.
  changes.observe(end, { childList: true, subtree: true });
  return () => {
    sizes.disconnect();
    changes.disconnect();
  };
}
