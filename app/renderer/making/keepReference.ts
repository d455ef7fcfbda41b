import { studioJson } from '../frame/project/studioJson.ts';

/** A file for a film that has not begun, at a path that the app can read. A page's own recordings have none yet. */
export async function keepReference(file: File): Promise<{ path: string; name: string }> {
  const path = await desktop.assets.pathOf(file);
  if (path) return { path, name: file.name };
  const form = new FormData();
  form.append('file', file, file.name);
  const answer = await fetch('/api/references', { method: 'POST', body: form });
  return studioJson(answer, `${file.name} could not be added`);
}
