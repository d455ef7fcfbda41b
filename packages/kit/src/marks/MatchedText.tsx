interface MatchedTextProps {
  text: string;
  query: string;
  /** The list also finds letters that stand apart, in their order. */
  loosely?: boolean;
}

/** A text in which what the person looks for is set in bold, wherever it stands. */
export function MatchedText({ loosely = false, query, text }: MatchedTextProps) {
  const [lower, wanted] = [text.toLowerCase(), query.toLowerCase()];
  const isWhole = !loosely || lower.includes(wanted);
  const parts = [];
  let end = 0;
  const next = () => (isWhole ? wanted : wanted.charAt(parts.length / 2));
  for (let part = next(); part !== ''; part = next()) {
    const at = lower.indexOf(part, end);
    if (at < 0) break;
    parts.push(
      text.slice(end, at),
      <b key={at} className="font-title">
        {text.slice(at, at + part.length)}
      </b>,
    );
    end = at + part.length;
  }
  return [...parts, text.slice(end)];
}
