/**
 * Finds a failure in server-sent events while the bytes pass, holding just the start of each line.
 * Letters gather into a line, a line names the event or marks its data, and a blank line judges
 * and clears it. The state outlasts a piece, so each stream needs its own watch, fed in order.
 */
const kept = 32;

/** Reads along in a stream of events. Answers whether the piece has brought the first one that tells of a failure. */
export function createEventWatch(): (piece: Uint8Array) => boolean {
  const decoder = new TextDecoder();
  let line = '';
  let isLong = false;
  let afterReturn = false;
  let event = '';
  let hasData = false;
  let isOver = false;

  function endLine(): boolean {
    const failed = line === '' && !isLong && hasData && /^(?:error|response\.failed)$/.test(event);
    if (line === '' && !isLong) {
      event = '';
      hasData = false;
    } else if (line === 'data' || line.startsWith('data:')) hasData = true;
    else if (line.startsWith('event:')) event = isLong ? '' : line.slice('event:'.length).replace(/^ /, '');
    line = '';
    isLong = false;
    return failed;
  }

  return (piece) => {
    if (isOver) return false;
    for (const letter of decoder.decode(piece, { stream: true })) {
      // A return and a newline end one line together, even when split between two pieces. Counted
      // twice, they would make a blank line and end the event early.
      const isEnd = letter === '\r' || (letter === '\n' && !afterReturn);
      if (isEnd) isOver ||= endLine();
      else if (letter !== '\n' && line.length < kept) line += letter;
      else if (letter !== '\n') isLong = true;
      afterReturn = letter === '\r';
    }
    return isOver;
  };
}
