import type { Host } from '../host.ts';

/** Every request tells its agent how the project's films look. The code for it is read with the first of somebody who is signed in. */
export function installBrandRequests(host: Host): void {
  host.joints.hear('request', async (request) => {
    const hasKit = Boolean(request.brandKit) || request.attachments?.some(({ kind }) => kind === 'brand');
    if (!hasKit && !host.joints.ask('account')?.payer()) return undefined;
    const { addBrandKit } = await import('./addBrandKit.ts');
    return addBrandKit(host, request);
  });
}
