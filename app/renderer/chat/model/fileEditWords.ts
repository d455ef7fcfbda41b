import type { FileEdit } from '@vantora/studio-contracts/jobs/agentJob.ts';

/** One measured change of a page in words: "Removed Sun". */
export function fileEditWords({ from, kind, name, props = [], to }: FileEdit): string {
  const subject = elementWords(name.id ?? '');
  switch (kind) {
    case 'added':
      return `Added ${subject}`;
    case 'removed':
      return `Removed ${subject}`;
    case 'retyped':
      return typeof to === 'string' && to ? `Now says “${to}”` : `Cleared ${subject}`;
    case 'recoloured':
      return `Recolored ${subject}`;
    case 'moved':
      return `Moved ${subject} on screen`;
    case 'animated':
      return `Changed how ${subject} moves`;
    case 'length':
      return typeof from === 'number' && typeof to === 'number'
        ? `${to < from ? 'Trimmed' : 'Lengthened'} ${subject}`
        : `Changed the length of ${subject}`;
    default:
      return props.length > 0 ? `Changed ${subject}: ${props.join(', ')}` : `Changed ${subject}`;
  }
}

function elementWords(id: string) {
  return id.replaceAll(/[-_]+/g, ' ').trim() || 'an element';
}
