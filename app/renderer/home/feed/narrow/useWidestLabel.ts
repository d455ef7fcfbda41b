import { useLayoutEffect, useRef, useState } from 'react';

/** How wide the children of a list have to be for the longest of their labels to be read whole. Pixels. */
export function useWidestLabel() {
  const list = useRef<HTMLDivElement>(null);
  const [widest, setWidest] = useState(0);
  useLayoutEffect(() => {
    const element = list.current!;
    function measure() {
      const widths = [...element.children].flatMap((child) => {
        const label = child.querySelector<HTMLElement>('[data-label]');
        return label ? [textWidth(child, label)] : [];
      });
      setWidest(Math.ceil(Math.max(0, ...widths)));
    }
    measure();
    const observer = new MutationObserver(measure);
    observer.observe(element, { childList: true, characterData: true, subtree: true });
    return () => observer.disconnect();
  }, []);
  return { list, widest };
}

function textWidth(child: Element, label: HTMLElement): number {
  const range = document.createRange();
  range.selectNodeContents(label);
  const text = range.getBoundingClientRect().width;
  // What is around the label keeps its width; the label may have been given more than it needs.
  const style = getComputedStyle(child);
  const around = [...child.children].filter((part) => part !== label);
  const gaps = Number.parseFloat(style.columnGap) || 0;
  return (
    text +
    around.reduce((sum, part) => sum + part.getBoundingClientRect().width + gaps, 0) +
    Number.parseFloat(style.paddingLeft) +
    Number.parseFloat(style.paddingRight)
  );
}
