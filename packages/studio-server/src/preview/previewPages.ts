import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createHash } from 'node:crypto';
import type { SignatureOf } from '../files/signature.ts';
import type { ServedProject } from '../routes/parts.ts';
import { buildPreview, type PreviewBuildParts, type PreviewRequest } from './buildPreview.ts';
import type { PreviewDocumentStore } from './documentStore.ts';

const kept = 4;

export interface PreviewPagesParts extends PreviewBuildParts {
  signatureOf: SignatureOf;
  /** Puts the project's pages in order before they are shown; may write them. */
  prepare: (project: Folder) => Promise<void>;
  storeOf: (project: ServedProject) => PreviewDocumentStore | undefined;
}

const shortHash = (text: string) => createHash('sha1').update(text).digest('hex').slice(0, 12);

/** Built pages, by everything that they depend on. */
export function createPreviewPages(parts: PreviewPagesParts) {
  const pages = new Map<string, string>();
  const building = new Map<string, Promise<string | null>>();
  const prepared = new Map<Folder, string>();
  const library = `:gsap:${shortHash(parts.libraryBase)}`;

  const keep = (key: string, page: string) => {
    pages.delete(key);
    pages.set(key, page);
    for (const oldest of pages.keys()) {
      if (pages.size <= kept) break;
      pages.delete(oldest);
    }
    return page;
  };

  async function signatureOf(project: Folder): Promise<string> {
    const found = await parts.signatureOf(project);
    if (prepared.get(project) === found) return found;
    await parts.prepare(project);
    const signature = await parts.signatureOf(project);
    prepared.set(project, signature);
    return signature;
  }

  async function build(project: ServedProject, request: PreviewRequest, key: string) {
    const page = await buildPreview(parts, project.dir, request);
    // The film's own page is what opens first after a restart.
    if (page !== null && request.path === 'index.html' && !request.variables && !request.capture)
      await parts.storeOf(project)?.write(key, page);
    return page;
  }

  return {
    async tagOf({ dir }: ServedProject, { path, variables, capture }: PreviewRequest): Promise<string> {
      const signature = await signatureOf(dir);
      const values = variables ? `:variables:${shortHash(JSON.stringify(variables))}` : '';
      const scene = path === 'index.html' ? '' : `:scene:${shortHash(path)}`;
      return `"preview:${signature}${library}${scene}${values}${capture ? ':capture' : ''}"`;
    },

    /** Requests for the same page share one build. */
    async pageFor(project: ServedProject, request: PreviewRequest, tag: string): Promise<string | null> {
      const key = `${project.id}\n${tag}`;
      const known = pages.get(key) ?? (await parts.storeOf(project)?.read(key));
      if (known) return keep(key, known);
      const done = building.get(key) ?? build(project, request, key).finally(() => building.delete(key));
      building.set(key, done);
      const page = await done;
      return page === null ? null : keep(key, page);
    },
  };
}

export type PreviewPages = ReturnType<typeof createPreviewPages>;
