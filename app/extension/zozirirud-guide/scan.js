/**
 * Marks what to press for a speaker's raw tracks. It reads the words of buttons and sets attributes: the page works as it
 * does without.
 */
globalThis.vnaZozirirudGuide = (() => {
  const mark = 'data-vna-guide';
  const steps = {
    download: 'Step 1: click Download on the track you want.',
    raw: 'Step 2: choose Raw video or Raw audio.',
  };
  /** So far above a button its row may begin. */
  const mostLevels = 6;
  const wordsOf = (element) => element.textContent.trim();

  /** A track's row tells how long it is; the player's shows two times, and the rows of all together say so. */
  function isOnTrack(button) {
    let element = button;
    for (let level = 0; element && level < mostLevels; level++, element = element.parentElement) {
      const words = wordsOf(element);
      if (/\d+:\d\d\s*\/\s*\d+:\d\d/.test(words) || /^(transcript|all participants)/i.test(words)) return false;
      if (/\d+:\d\d:\d\d/.test(words)) return true;
    }
    return false;
  }

  function set(element, kind) {
    if (element.getAttribute(mark) === kind) return 0;
    element.setAttribute(mark, kind);
    element.setAttribute('aria-description', steps[kind]);
    return 1;
  }

  return {
    /** Answers how many are newly marked. */
    scan(root) {
      let marked = 0;
      for (const button of root.querySelectorAll('button'))
        if (wordsOf(button) === 'Download' && isOnTrack(button)) marked += set(button, 'download');
      for (const choice of root.querySelectorAll('span, div, p, li, [role="menuitem"]'))
        if (choice.childElementCount === 0 && /^Raw (video|audio)$/.test(wordsOf(choice))) marked += set(choice, 'raw');
      return marked;
    },
    clear(root) {
      for (const element of root.querySelectorAll(`[${mark}]`)) {
        element.removeAttribute(mark);
        element.removeAttribute('aria-description');
      }
    },
  };
})();
