/**
 * A person who has pressed a title twice begins to type before the film is ready for it. Those keys are meant for the title,
 * and for no command. Returns the end, which answers what was typed and whether Enter or Escape has ended it.
 */
export function typeAhead(): () => { words: string; isWhole: boolean } {
  let words = '';
  let isWhole = false;
  const press = (event: KeyboardEvent) => {
    const { altKey, ctrlKey, isComposing, metaKey, shiftKey } = event;
    const key = shiftKey && event.key === 'Enter' ? '\n' : event.key;
    const isCommand = ctrlKey !== altKey || metaKey; // both together write letters on some keyboards
    const ends = key === 'Enter' || (key === 'Escape' && words !== '');
    if (isCommand || isComposing || (key.length > 1 && key !== 'Backspace' && !ends)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (ends) isWhole = words !== '';
    else if (!isWhole) words = key === 'Backspace' ? words.slice(0, -1) : words + key;
  };
  window.addEventListener('keydown', press, true);
  return () => {
    window.removeEventListener('keydown', press, true);
    return { words, isWhole };
  };
}
