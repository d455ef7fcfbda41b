import { expect, test } from 'vitest';
import { hideTokens } from './hideTokens.ts';

test.each([
  ['export API_KEY=abc123 and on', 'export API_KEY=<secret> and on'],
  ['{"accessToken": "x.y", "name": "Ada"}', '{"accessToken": "<secret>", "name": "Ada"}'],
  ['Authorization: Bearer abcdef0123456789', 'Authorization: Bearer <token>'],
  ['git clone https://ada:s3cret@example.com/film', 'git clone https://<credentials>@example.com/film'],
  ['-----BEGIN PRIVATE KEY-----\nabc\n-----END PRIVATE KEY-----\nnext', '<private key>\nnext'],
  ['--design-token-ink: #16130f; basic shapes, see http://localhost:3000/a@b', undefined],
])('%s', (text, hidden = text) => {
  expect(hideTokens(text)).toBe(hidden);
});
