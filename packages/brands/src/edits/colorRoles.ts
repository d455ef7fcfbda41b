import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { BrandCall } from '../client/brandCall.ts';
import { kitShape } from '../client/kitShape.ts';

export const PRIMARY = 'primary';

/** Gives a colour its job in the brand. A kit has one primary colour: the one that was it gives way first. */
export async function setColorRole(
  call: BrandCall,
  kitId: string,
  revision: number,
  name: string,
  role: string | null,
): Promise<BrandKit> {
  const route = `/v1/brand/kits/${encodeURIComponent(kitId)}/items/colors/`;
  const set = (color: string, to: string | null, expected: number) =>
    call(kitShape, 'PATCH', route + encodeURIComponent(color), { role: to, expected_revision: expected });
  if (role !== PRIMARY) return set(name, role, revision);
  const kit = await call(kitShape, 'GET', `/v1/brand-kits/${encodeURIComponent(kitId)}`);
  const others = (kit.doc?.spec?.colors ?? []).filter((color) => color.role === PRIMARY && color.name !== name);
  let latest = revision;
  for (const other of others) latest = (await set(other.name, null, latest)).revision ?? latest;
  return set(name, PRIMARY, latest);
}
