/*
 * Draws a brand reference as a thumbnail by the first that applies: the brand kits' own mark, a
 * block of the accent colour, or an icon. The caller's class name is handed to each of them.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { BrandReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { neighbour } from '../neighbours.ts';

/** A brand's mark, or the one thing of it that is named. */
export function BrandThumb({ brand, className }: { brand: BrandReference; className: string }) {
  const Mark = neighbour('brandKits')?.Thumb;
  const { accent, id, name, section } = brand;
  if (Mark && (section === undefined || section === 'marks') && id !== 'custom')
    return <Mark kitId={id} name={name} className={className} />;
  // Typography skips the colour even when there is an accent, and so ends at its font icon.
  if (section !== 'typography' && accent)
    return (
      <i
        className={classNames('block flex-none inset-ring inset-ring-line-control', className)}
        style={{ background: accent }}
      />
    );
  return (
    <span className={classNames('grid flex-none place-items-center text-ink-2', className)}>
      <Icon name={section === 'typography' ? 'font' : 'palette'} />
    </span>
  );
}
