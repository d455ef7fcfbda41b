/** A name in which what the person looks for is set in bold. */
export function MatchedText({ query, text }: { text: string; query: string }) {
  const at = query ? text.toLowerCase().indexOf(query.toLowerCase()) : -1;
  if (at < 0) return text;
  return (
    <>
      {text.slice(0, at)}
      <b className="font-title">{text.slice(at, at + query.length)}</b>
      {text.slice(at + query.length)}
    </>
  );
}
