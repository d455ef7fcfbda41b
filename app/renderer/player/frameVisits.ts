/** For a page to say that it has arrived. Milliseconds. */
const ANNOUNCED_WITHIN = 1000;

/** A film can send its frame elsewhere; the browser opens nothing there but a sign. Each page of a film says that it has arrived. */
export function watchVisits(frame: HTMLIFrameElement, onLeft: () => void) {
  const closed = new AbortController();
  let isFilm = false;
  let [loads, arrivals] = [0, 0];
  const loaded = () => {
    loads += 1;
    setTimeout(() => {
      if (isFilm && loads > arrivals && !closed.signal.aborted) onLeft();
    }, ANNOUNCED_WITHIN);
  };
  frame.addEventListener('load', loaded, { signal: closed.signal });
  return {
    heard(type: string) {
      isFilm = true;
      if (type === 'arrived') arrivals += 1;
    },
    stop: () => closed.abort(),
  };
}
