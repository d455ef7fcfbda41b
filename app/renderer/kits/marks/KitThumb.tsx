/*
 * Draws a kit's mark as soon as either its record or its row in the list is there, and a pulsing
 * block until then; a listed kit without a record hands the mark null.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { useKits } from '../kitStore.ts';
import { useRecord } from '../kitRecords.ts';
import { KitMark } from './KitMark.tsx';

interface KitThumbProps {
  kitId: string;
  name: string;
  className: string;
}

/** The mark of a kit that is known by its id alone. */
export function KitThumb({ className, kitId, name }: KitThumbProps) {
  const kit = useRecord(kitId);
  const isListed = useKits(({ list }) => list?.some(({ brand_kit_id: id }) => id === kitId));
  if (kit || isListed) return <KitMark kit={kit ?? null} name={name} className={className} />;
  return <span className={classNames('block flex-none animate-beat rounded-[28%] bg-hover', className)} />;
}
