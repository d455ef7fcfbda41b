import { createHmac } from 'node:crypto';

/** By this a computer knows its own lines again, wherever the folder has been. Nobody else can make or change one. */
export function proofOf({ proof: _proof, ...line }: Record<string, unknown>, secret: string): string {
  return createHmac('sha256', secret).update(JSON.stringify(line)).digest('base64url');
}
