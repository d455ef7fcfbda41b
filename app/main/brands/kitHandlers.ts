/*
 * Answers the studio's `brandKits:*` calls by handing them to the kit client and services in
 * `brands`, turning most loosely typed arguments into strings and numbers on the way. Calls that
 * alter kits or a project's choice go through `assertPersons` before anything else, while reading
 * calls skip it. Work that affects the list of kits ends in `listChanged`, and edits inside one
 * kit end in `changed`. Asking for or picking a project's kit also starts loading that kit in the
 * background. Site icons are looked up through a shared map of promises.
 */
import type { DefaultAnswer } from '@vantora/brands/edits/defaultKit.ts';
import { pickKit, pickedKit } from '@vantora/brands/projectKits.ts';
import { lookUpSiteIcon } from '@vantora/brands/site/siteIcon.ts';
import type { brandKitsBridge } from '@vantora/studio-contracts/bridge/areas/brandKits.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { isPersonsPage } from '../server/isPersonsPage.ts';
import type { BrandService } from './brandService.ts';

type All = Handlers<typeof brandKitsBridge>;
/**
 * These channels are left out of the type that `buildKitHandlers` returns, so its table does not
 * offer them.
 */
type FileChannel = 'addContext' | 'addFile' | 'addFont' | 'createFromPdf' | 'fontName';

/** A link for one project may be in an agent's hands, and kits are the person's. */
export function assertPersons(event: CallEvent): void {
  if (!isPersonsPage(event)) throw new Refusal('Open brand kits in the app to change them.');
}

/**
 * Once 'picked', 'conflict' and 'failed' are dealt with, what remains carries a `why`. Any `why`
 * other than 'not-manager' and 'removed' gets the last sentence.
 */
function wordsFor(answer: DefaultAnswer): { text: string; bad: boolean } {
  const bad = (text: string) => ({ text, bad: true });
  if (answer.at === 'picked') return { text: 'New projects follow this kit from now on.', bad: false };
  if (answer.at === 'conflict') return bad('Somebody else has just chosen another kit. Look again, then choose.');
  if (answer.at === 'failed') return bad(answer.message);
  if (answer.why === 'not-manager') return bad('Only a manager of this workspace can choose its brand kit.');
  return bad(answer.why === 'removed' ? 'This kit was removed.' : 'This kit cannot be opened any more.');
}

export function buildKitHandlers(
  host: Host,
  brands: BrandService,
  addressOf: (name: string) => string,
): Omit<All, `brandKits:${FileChannel}`> {
  const { changed, client, media, warmSoon } = brands;
  const { open } = projectsOf(host);
  // Holds promises, not finished icons, so calls for the same site at the same time share one
  // lookup.
  const icons = new Map<string, Promise<string | null>>();
  const listChanged = () => host.emit('brandKits:changed', {});

  async function iconOf(site: string): Promise<string | null> {
    const icon = await lookUpSiteIcon(site);
    if (!icon) icons.delete(site); // it may have been out of reach
    // A missing icon passes through `&&` as it is, so the page gets no broken data address.
    return icon && `data:${icon.contentType};base64,${Buffer.from(icon.bytes).toString('base64')}`;
  }
  /** Its files come to this disk before the first request wants them. */
  async function warmFor(project: Folder): Promise<void> {
    const kit = await brands.kitFor(project);
    if (kit && !client.kept(kit.id)) warmSoon(await client.read(kit.id));
  }
  // Nobody waits for this promise, so a failure has to be caught here or it would become an
  // unhandled rejection.
  const warmForSoon = (project: Folder) => void warmFor(project).catch(() => undefined); // the request tells

  return {
    'brandKits:list': () => client.list(),
    'brandKits:read': (_event, kitId) => client.read(String(kitId)),
    async 'brandKits:create'(event, site) {
      assertPersons(event);
      const made = await client.create(String(site));
      listChanged();
      return made;
    },
    async 'brandKits:scan'(event, kitId, site) {
      assertPersons(event);
      const scan = await client.scan(String(kitId), String(site));
      listChanged();
      return scan;
    },
    'brandKits:job': (_event, jobId) => client.job(String(jobId)),
    async 'brandKits:remove'(event, kitId, confirmed) {
      assertPersons(event);
      // Only the boolean `true` counts: 1 or 'true' is refused before the client is asked.
      if (confirmed !== true) throw new Refusal('Nobody has confirmed that this brand kit goes.');
      const answer = await client.remove(String(kitId));
      // By now the client has removed the kit. A cache that fails to drop its copy is therefore
      // only noted, and the page still gets its answer and the list its event.
      await brands.cache.drop(String(kitId)).catch((failure: unknown) => noteError(failure, 'brandKits'));
      listChanged();
      return answer;
    },
    async 'brandKits:setDefault'(event, kitId) {
      assertPersons(event);
      const answer = await client.setDefault(String(kitId));
      // After a conflict or failure this call has changed nothing for the list to show, so only
      // the sentence goes back.
      if (answer.at === 'picked') listChanged();
      return wordsFor(answer);
    },

    async 'brandKits:picked'(_event, path) {
      const project = await open.check(path);
      warmForSoon(project);
      return pickedKit(project);
    },
    async 'brandKits:pick'(event, path, kitId) {
      assertPersons(event);
      const project = await open.check(path);
      await pickKit(project, kitId);
      // Started after the pick has settled, so `brands.kitFor` is not asked while the old choice
      // may still stand.
      warmForSoon(project);
    },

    async 'brandKits:finish'(event, kitId, revision) {
      assertPersons(event);
      return changed(await client.finish(String(kitId), Number(revision)));
    },
    async 'brandKits:add'(event, kitId, revision, fields) {
      assertPersons(event);
      // Missing `fields` count as empty, because taking `null` or `undefined` apart would throw.
      // `category` is taken out to go on as a string, and the rest goes on as it came.
      const { category, ...more } = fields ?? {};
      return changed(await client.add(String(kitId), Number(revision), { ...more, category: String(category) }));
    },
    async 'brandKits:setColorRole'(event, kitId, revision, color, role) {
      assertPersons(event);
      // `null` has to stay `null`, since `String(null)` would send the word 'null' as a role.
      const job = role === null ? null : String(role);
      return changed(await client.setColorRole(String(kitId), Number(revision), String(color), job));
    },
    async 'brandKits:setRules'(event, kitId, revision, rules) {
      assertPersons(event);
      return changed(await client.setRules(String(kitId), Number(revision), rules));
    },
    async 'brandKits:verdict'(event, kitId, revision, itemId, as) {
      assertPersons(event);
      // Anything but exactly 'drop' counts as 'keep', so a garbled value cannot drop an item.
      const verdict = as === 'drop' ? 'drop' : 'keep';
      return changed(await client.verdict(String(kitId), Number(revision), String(itemId), verdict));
    },

    async 'brandKits:media'(_event, path) {
      const name = await media.open(String(path));
      return name === null ? null : addressOf(name);
    },
    'brandKits:siteIcon'(_event, site) {
      // Spellings of one site share an entry: ' Films.TEST ' becomes 'films.test'.
      const key = String(site).trim().toLowerCase();
      const icon = icons.get(key) ?? iconOf(key);
      // The promise is stored before `iconOf` can get past its first `await`. Its delete for a
      // missing icon therefore comes after this line, and the next call looks again.
      icons.set(key, icon);
      return icon;
    },
  };
}
