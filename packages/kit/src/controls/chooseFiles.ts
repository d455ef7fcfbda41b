/** Asks the person for files of this computer; none when they think better of it. Only within a press of theirs. */
export function chooseFiles({ accept = '', multiple = true } = {}): Promise<File[]> {
  const picker = Object.assign(document.createElement('input'), { type: 'file', accept, multiple, hidden: true });
  // One that is in no page may be collected while its window is open.
  document.body.append(picker);
  return new Promise((resolve) => {
    const end = () => {
      resolve([...(picker.files ?? [])]);
      picker.remove();
    };
    picker.addEventListener('change', end);
    picker.addEventListener('cancel', end);
    picker.click();
  });
}
