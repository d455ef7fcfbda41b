/*
 * Checks how failures of sharing are worded, which access a workspace gives, and how sharing holds
 * out against lost and refused requests. The first tests call the functions directly. The last one
 * runs the client against a local service that can be ordered to drop or refuse requests, and its
 * steps build on each other: the project that it shares is the one that it then invites to and
 * whose settings it changes.
 */
import type { GrantOperation } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { shareProject } from '../links/shareProject.ts';
import { accessFor } from '../links/shareSettings.ts';
import { updateShareSettings } from '../links/shareSettings.ts';
import { readReviewRecord } from '../records/reviewRecord.ts';
import { SpaceMoveFailed, moveFailureText, versionFailureText } from './failureWords.ts';
import { createReviewClient } from './reviewClient.ts';
import { ReviewFailed } from './reviewFailed.ts';

const move = { space: 'Studio', from: 'Home' };
// The rows cover a status that decides alone, reasons that carry a name after a colon, an unknown
// reason, an error of another type, and moves that fail with and without names to fill in.
test.each([
  [new ReviewFailed(0, 'offline'), "Couldn't reach Zentrik. Check your connection and try again."],
  [new ReviewFailed(429, 'slow'), 'Sharing is busy right now. Try again in a moment.'],
  [
    new ReviewFailed(409, 'other_backend:dev'),
    'This review was shared on dev. Switch to dev to open it, or share again here.',
  ],
  [new ReviewFailed(403, 'other_account:a@b.c'), 'This review belongs to a@b.c. Switch to that account to manage it.'],
  [new ReviewFailed(403, 'odd'), "This account can't share this project for review yet."],
  [new TypeError('odd'), "Couldn't share this project. Try again."],
  [new SpaceMoveFailed('space_forbidden', {}), "You can't share to that space with this account."],
  [
    new SpaceMoveFailed('same_project', move),
    'Vantora kept this link in Home instead of moving it to Studio. The old link still works.',
  ],
  [new SpaceMoveFailed('switch_upload', { ...move, sentence: 'Too long.' }), 'Too long. The old link still works.'],
])('%s is told as a sentence', (failure, sentence) => {
  expect(moveFailureText(failure)).toBe(sentence);
});

test('a version that broke the protocol asks for a new export', () => {
  // The reason is unknown here, so the status 200 decides; in the next case the reason does, and
  // the limit is taken from the details.
  expect(versionFailureText(new ReviewFailed(200, 'odd'))).toContain('Export it again');
  expect(versionFailureText(new ReviewFailed(400, 'export_too_long', { details: { most: '4 hours' } }))).toContain(
    '4 hours',
  );
});

const alone = { workspace_id: 's', allowed_collaborative_access_modes: ['invite' as const] };
// An expected value that begins with "review" is the reason of a refusal; the others are the
// access that is given. Undefined and null entitlements differ: the first opens for the team, the
// second is refused.
test.each([
  [undefined, undefined, 'team'],
  [null, 'public', 'review_entitlement_unavailable'],
  [alone, 'invite', 'invite'],
  [alone, undefined, 'review_public_consent_required'],
] as const)('a workspace with %j and %s opens for %s', (entitlements, asked, access) => {
  const open = () => accessFor(entitlements && { ...alone }, asked);
  if (access.startsWith('review')) expect(open).toThrow(access);
  else expect(open()).toBe(access);
});

test('what is sent again is one registration and one invitation, and settings give way once', async () => {
  const house = await openHouse();
  const project = await mkdtemp(join(tmpdir(), 'share-'));
  await mkdir(join(project, '.vantora'));
  // Registered before the first request, so that the service and the folder go away even when an
  // expectation fails.
  onTestFinished(async () => {
    await house.close();
    await rm(project, { recursive: true });
  });
  const client = createReviewClient(async () => house.access('studio'));
  // Orders the service to drop a POST to this path, which the client reports as "offline".
  const drop = (path: string) =>
    fetch(`${house.address}/dev/orders`, {
      method: 'POST',
      body: JSON.stringify({ path, method: 'POST', how: 'drop' }),
    });
  // The emoji takes two UTF-16 units, which makes the title 256 long. It comes back as the 254
  // letters, with no half of the emoji left at the end.
  const wanted = { title: `${'x'.repeat(254)}🎬`, spaceId: 'space-studio', audience: undefined, ownerEmail: null };
  const share = () => shareProject(project, client, { ...wanted, composition: null, storyboardOnly: false });

  await drop('/v1/vantora/review-projects');
  await expect(share()).rejects.toThrow('offline');
  // The failed attempt has already stored its operation id in the project. Sharing again must not
  // make a second project, which the listing below confirms.
  const before = await readReviewRecord(project);
  const { project_id: id, title } = await share();
  expect([before!.registration!.client_operation_id, title]).toEqual([expect.any(String), 'x'.repeat(254)]);
  expect((await client.listProjects('space-studio')).items).toHaveLength(1);

  // The operation id is the same by default, so a repeated call is the same invitation sent again;
  // another id makes it a new one.
  const invite = (change: Partial<GrantOperation> = {}) =>
    client.createGrant(id, {
      ...{ client_operation_id: 'one', email: 'Jon@example.com', role: 'editor', expected_revision: null },
      ...change,
    });
  await drop(`/v1/vantora/review-projects/${id}/access-grants`);
  await expect(invite()).rejects.toThrow('offline');
  const made = await invite();
  // The next invitation to this address takes up the revoked one: the id stays, and the revision
  // is two higher than when it was made.
  await client.revokeGrant(id, made.id);
  // Without a new listing the client learns of the revoked invitation from the refusal.
  expect(await invite({ client_operation_id: 'two' })).toMatchObject({ id: made.id, revision: made.revision + 2 });
  expect((await client.grants(id)).items).toHaveLength(1);

  await updateShareSettings(client, id, { role: 'editor' });
  expect((await client.share(id)).default_role).toBe('editor');
  // Opening the link to the public also lowers the role, from editor to commenter.
  await updateShareSettings(client, id, { access: 'public' });
  expect(await client.share(id)).toMatchObject({ access_mode: 'public', default_role: 'commenter' });
  const refuse = { path: `/v1/vantora/review-projects/${id}/share`, method: 'PUT', how: 'refuse', status: 409 };
  // One conflict is overcome by trying again, so the change to team goes through. Two in a row, as
  // ordered further down, reach the caller.
  const order = { ...refuse, times: 1, body: { data: { reason: 'revision_conflict' } } };
  await fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(order) });
  await updateShareSettings(client, id, { access: 'team' });
  await fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify({ ...order, times: 2 }) });
  await expect(updateShareSettings(client, id, { access: 'public' })).rejects.toThrow('revision_conflict');
});
