/** A computed colour as "#" and six digits; white for one that is written in another way. */
export function hexOf(computed: string): string {
  const parts = /^rgba?\(\s*([\d.]+)[\s,]+([\d.]+)[\s,]+([\d.]+)/.exec(computed)?.slice(1, 4);
  if (!parts) return '#ffffff';
  return `#${parts.map((part) => Math.round(Number(part)).toString(16).padStart(2, '0')).join('')}`;
}
