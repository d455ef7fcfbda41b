import { useEffect, useState, type RefObject } from 'react';

/** Pixels above the view's lower edge: a clip that begins below is the next one to go to. */
const FOOT = 44;

const sectionsIn = (body: HTMLElement) => [...body.querySelectorAll<HTMLElement>('[data-script-section]')];
const topIn = (body: HTMLElement, section: HTMLElement) =>
  section.getBoundingClientRect().top - body.getBoundingClientRect().top;

/** Which clip's words stand at the top of the view, and how to go to another's. `count`: how many there are. */
export function useSectionsInView(body: RefObject<HTMLElement | null>, count: number) {
  const [view, setView] = useState({ top: 0, hasNext: false });
  useEffect(() => {
    const element = body.current!;
    const look = () => {
      const tops = sectionsIn(element).map((section) => topIn(element, section));
      const top = Math.max(
        0,
        tops.findLastIndex((one) => one <= 1),
      );
      const hasNext = tops[top + 1] !== undefined && tops[top + 1]! >= element.clientHeight - FOOT;
      setView((before) => (before.top === top && before.hasNext === hasNext ? before : { top, hasNext }));
    };
    look();
    const observer = new ResizeObserver(look);
    for (const one of [element, ...sectionsIn(element)]) observer.observe(one);
    element.addEventListener('scroll', look, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', look);
    };
  }, [body, count]);

  return {
    ...view,
    goTo(at: number) {
      const section = body.current && sectionsIn(body.current)[at];
      if (section) body.current!.scrollBy({ top: topIn(body.current!, section) });
      return section !== undefined;
    },
  };
}
