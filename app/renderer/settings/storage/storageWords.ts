/** "1 project", "3 projects". */
export const countWords = (count: number) => `${count} ${count === 1 ? 'project' : 'projects'}`;

/** As the person would write it, from their home folder on. */
export function fromHome(path: string, home: string): string {
  const isInside = path === home || (path.startsWith(home) && /[\\/]/.test(path.charAt(home.length)));
  return isInside ? `~${path.slice(home.length)}` : path;
}
