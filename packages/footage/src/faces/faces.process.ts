/** Finds faces in pictures, and says how each of them looks. It answers one picture after another, in a process of its own. */
import type { Box } from '@vantora/studio-contracts/units.ts';
import { answerQuestions } from '@vantora/system/process/askedHelper.ts';
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { type Face, normalized } from './face.ts';
import { detectAllFaces, io, nets, setBackend, setWasmPaths, SsdMobilenetv1Options, tensor3d } from './library.js';

/** Red, green and blue bytes. */
export interface FaceQuestion {
  /**
   * Row by row, three bytes a pixel, so the length has to be `width * height * 3`.
   */
  rgb: Uint8Array;
  width: number;
  height: number;
  /** Where they are is found several times as fast as what they look like. */
  boxesOnly?: boolean;
}

const least = 0.5;
const mostFaces = 24;
const fileOf = (name: string) => fileURLToPath(import.meta.resolve(name));

async function loadModel(net: keyof typeof nets, name: string): Promise<void> {
  const weights = fileOf(`@vladmandic/face-api/model/${name}.bin`);
  const described = weights.replace(/\.bin$/, '-weights_manifest.json');
  const groups = JSON.parse(await readFile(described, 'utf8')) as { weights: unknown[] }[];
  // The bytes are copied into an array of their own, because the `buffer` of a Node Buffer can be
  // larger than the file and begin elsewhere.
  const { buffer } = new Uint8Array(await readFile(weights));
  nets[net].loadFromWeightMap(
    io.decodeWeights(
      buffer,
      groups.flatMap((group) => group.weights),
    ),
  );
}

/**
 * Loading begins with the process, not with the first question. The backend has to be set before
 * the models are loaded.
 */
const ready = (async () => {
  // Cuts off the file name, as the library wants the folder with its closing separator.
  setWasmPaths(fileOf('@tensorflow/tfjs-backend-wasm/dist/tfjs-backend-wasm.wasm').replace(/[^/\\]+$/, ''));
  await setBackend('wasm');
  await loadModel('ssdMobilenetv1', 'ssd_mobilenetv1_model');
  await loadModel('faceLandmark68Net', 'face_landmark_68_model');
  await loadModel('faceRecognitionNet', 'face_recognition_model');
})();
ready.catch(() => {}); // each question is told why

async function look({ boxesOnly, height, rgb, width }: FaceQuestion): Promise<Face[]> {
  await ready;
  const picture = tensor3d(rgb, [height, width, 3], 'int32');
  try {
    const options = new SsdMobilenetv1Options({ minConfidence: least, maxResults: mostFaces });
    const detecting = detectAllFaces(picture, options);
    // Skips landmarks and descriptors, which is what saves the time; `score` is left out as well.
    if (boxesOnly) return (await detecting).map(({ box }) => ({ ...placeOf(box), embedding: [] }));
    const found = await detecting.withFaceLandmarks().withFaceDescriptors();
    return found.map(({ descriptor, detection: { box, score } }) => ({
      ...placeOf(box),
      score,
      embedding: normalized([...descriptor]),
    }));
  } finally {
    // Tensor memory in this backend is not freed by garbage collection, so it is given back even
    // after a failure.
    picture.dispose();
  }
}

const placeOf = ({ height: h, width: w, x, y }: Box) => ({ x, y, w, h });

/**
 * The end of the queue. Each question waits for the one before it, so one picture is worked on at
 * a time. A failure is swallowed here alone: its asker still gets it through `found`, and the next
 * question runs all the same.
 */
let turn: Promise<unknown> = Promise.resolve();
answerQuestions((question: FaceQuestion) => {
  const found = turn.then(() => look(question));
  turn = found.catch(() => {});
  return found;
});
