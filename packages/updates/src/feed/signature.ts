import { type KeyObject, createHash, createPrivateKey, createPublicKey, sign, verify } from 'node:crypto';

type Feed = Readonly<Record<string, unknown>>;

/**
 * What is signed: all of the feed but the signature, in the order of its members, without spaces. So a published file may
 * be laid out anew, but no member may be called like a whole number: readers would put it first.
 */
function signedBytes(feed: Feed): Buffer {
  const { signature: _signature, ...rest } = feed;
  return Buffer.from(JSON.stringify(rest));
}

const keyId = (key: KeyObject) =>
  createHash('sha256')
    .update(key.export({ type: 'spki', format: 'der' }))
    .digest('hex')
    .slice(0, 16);

/** The publisher's side. `privateKey`: PEM, of the curve P-256. */
export function signedFeed<Content extends Feed>(feed: Content, privateKey: string) {
  const key = createPrivateKey(privateKey);
  const { signature: _signature, ...rest } = feed;
  const sig = sign('sha256', signedBytes(feed), key).toString('base64');
  return { ...rest, signature: { key: keyId(createPublicKey(key)), sig } };
}

/** Why a feed is not the makers'; "" when it is. */
export function feedSignatureFault(feed: Feed, keys: readonly string[]): string {
  const { key, sig } = (feed.signature ?? {}) as { key?: unknown; sig?: unknown };
  if (typeof key !== 'string' || typeof sig !== 'string') return 'it is not signed';
  const known = keys.map((pem) => createPublicKey(pem)).find((one) => keyId(one) === key);
  if (!known) return `it is signed by key ${key}, which this app does not know`;
  return verify('sha256', signedBytes(feed), known, Buffer.from(sig, 'base64'))
    ? ''
    : 'its signature does not match its contents';
}
