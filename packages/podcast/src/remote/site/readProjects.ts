/*
 * Turns whatever the site's tools answer into `RecordedProject` values without relying on one
 * fixed shape. `listIn` takes the entries out of an answer, and `readProjects` joins projects with
 * recordings by project id. Fields are read through `find` and `text`, so one that is absent or of
 * another type ends as null, zero or an empty value instead of an error.
 */
import type { RecordedProject } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import { pageOfSite, type RemoteSite } from './remoteSite.ts';

type Told = Record<string, unknown>;

const isTold = (value: unknown): value is Told => typeof value === 'object' && value !== null && !Array.isArray(value);

/** The first of these that is there; programs write one name in two ways. */
const find = (told: Told, ...names: string[]): unknown =>
  names.map((name) => told[name]).find((value) => value !== undefined && value !== null);

/**
 * Numbers become strings here, so an id sent as 7 in one list matches "7" in the other. Blank text
 * counts as absent.
 */
const text = (value: unknown): string | null =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() || null : null;

/** The list in a tool's answer: the answer itself, or the first of its fields that is one. */
export function listIn(answer: unknown): Told[] {
  // For an object the first array among its values wins: `{ projects: [...], next_cursor: "b" }`
  // gives the projects.
  const list = Array.isArray(answer) ? answer : isTold(answer) ? Object.values(answer).find(Array.isArray) : undefined;
  return (list ?? []).filter(isTold);
}

const peopleOf = (told: Told): string[] => {
  const people = find(told, 'participants', 'speakers');
  return (Array.isArray(people) ? people : []).flatMap(
    (one: unknown) => text(isTold(one) ? find(one, 'name', 'displayName', 'display_name') : one) ?? [],
  );
};

const projectOf = (recording: Told): string | null => {
  const project = find(recording, 'projectId', 'project_id', 'project');
  return text(isTold(project) ? project.id : project);
};

/** The projects with what their recordings tell of them. */
export function readProjects(site: RemoteSite, projects: Told[], recordings: Told[]): RecordedProject[] {
  return projects.flatMap((project) => {
    const id = text(find(project, 'id', 'projectId', 'project_id'));
    // Without an id no recording could be matched to the project, so it is left out.
    if (id === null) return [];
    const own = recordings.filter((recording) => projectOf(recording) === id);
    // Matters only when no recording matched: `own.length` goes before it.
    const counted = find(project, 'recordingsCount', 'recordings_count', 'recordings');
    return {
      id,
      title: text(find(project, 'title', 'name')) ?? '',
      link: pageOfSite(site, find(project, 'url', 'link', 'webUrl', 'web_url')) ?? null,
      recordings: own.length || (typeof counted === 'number' ? counted : Array.isArray(counted) ? counted.length : 0),
      participants: [...new Set([project, ...own].flatMap(peopleOf))],
      updatedAt: text(find(project, 'updatedAt', 'updated_at', 'createdAt', 'created_at')),
    };
  });
}
