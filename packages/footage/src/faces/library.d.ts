/**
 * Declares by hand just the part of the face library that is used here, since the plain script
 * which gathers it carries no types. Weights are decoded from bytes and loaded into the nets, a
 * picture is built from raw pixel values, and detection chains on to landmarks and descriptors.
 * Pictures have to be disposed by whoever made them.
 */
interface Picture {
  dispose: () => void;
}
type Weights = Record<string, unknown>;
interface FoundBox {
  x: number;
  y: number;
  width: number;
  height: number;
}
interface Found {
  detection: { box: FoundBox; score: number };
  descriptor: Float32Array;
}

export const io: { decodeWeights: (bytes: ArrayBuffer, described: readonly unknown[]) => Weights };
export function setBackend(name: 'wasm'): Promise<boolean>;
export function tensor3d(values: Uint8Array, shape: [number, number, number], type: 'int32'): Picture;
export function setWasmPaths(folder: string): void;
export const nets: Record<
  'ssdMobilenetv1' | 'faceLandmark68Net' | 'faceRecognitionNet',
  { loadFromWeightMap: (weights: Weights) => void }
>;
export class SsdMobilenetv1Options {
  constructor(options: { minConfidence: number; maxResults?: number });
}
export function detectAllFaces(
  picture: Picture,
  options: SsdMobilenetv1Options,
): PromiseLike<{ box: FoundBox }[]> & { withFaceLandmarks: () => { withFaceDescriptors: () => Promise<Found[]> } };
