/*
 * Shows the chosen reference as a small picture: an example by its still, another source by its
 * file, and nothing until both lookups have an answer.
 */
import { FileThumb } from './AddedFiles.tsx';
import { useSetup } from './setupStore.ts';
import { useSource } from './useSource.ts';

/** The reference that there is, small. */
export function PickedMedia() {
  const source = useSetup((setup) => setup.source);
  const shown = useSource();
  if (!source || !shown) return null;
  if (source.kind !== 'example') return <FileThumb path={source.path} size={28} />;
  return <img src={shown.still} alt="" className="h-7 w-11 rounded-clip object-cover" />;
}
