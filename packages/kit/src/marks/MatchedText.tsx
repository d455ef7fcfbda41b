/** A text in which what the person looks for is set in bold, wherever it stands. */
export function MatchedText({ query, text }: { text: string; query: string }) {
  const wanted = query.toLowerCase();
  const lower = text.toLowerCase();
  const parts = [];
  let end = 0;
  for (let at = wanted ? lower.indexOf(wanted) : -1; at >= 0; at = lower.indexOf(wanted, end)) {
    parts.push(
      text.slice(end, at),
      <b key={at} className="font-title">
        {text.slice(at, at + query.length)}
      </b>,
    );
    end = at + query.length;
  }
  return [...parts, text.slice(end)];
}
