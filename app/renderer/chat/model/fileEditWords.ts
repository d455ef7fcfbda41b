import type { FileEdit } from '@vantora/studio-contracts/jobs/agentJob.ts';

const timing = new Set(['data-start', 'data-duration', 'data-media-start', 'data-playback-start']);

/** What is different about one element now, after its name: "Recolored, moved". */
export function editsWords(edits: readonly FileEdit[]): string {
  const words = [...new Set(edits.map(editWords))].join(', ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}

function editWords({ from, kind, props = [], to }: FileEdit): string {
  switch (kind) {
    case 'added':
      return 'new';
    case 'removed':
      return 'removed';
    case 'retyped':
      return typeof to === 'string' && to.trim() ? `now says “${to.trim()}”` : 'without words now';
    case 'recoloured':
      // Names are read, numbers are not.
      return typeof to === 'string' && /^[a-z]+$/.test(to) ? `now ${to}` : 'recolored';
    case 'moved':
      return 'moved';
    case 'animated':
      return 'moves differently';
    case 'length':
      return typeof from === 'number' && typeof to === 'number'
        ? `${seconds(from)} long, now ${seconds(to)}`
        : 'another length';
    default:
      return props.some((prop) => timing.has(prop)) ? 'new timing' : 'restyled';
  }
}

const seconds = (length: number) => `${Math.round(length * 10) / 10} s`;

/** For an element that the film does not show any more: "first-boat" is "First boat". */
export function elementWords({ id = '' }: FileEdit['name']): string {
  const words = id.replaceAll(/[-_]+/g, ' ').trim();
  return words ? words.charAt(0).toUpperCase() + words.slice(1) : 'An element';
}
