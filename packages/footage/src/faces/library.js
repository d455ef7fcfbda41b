// Apart from the rest and without types of their own: those of these packages change what the whole project takes a canvas for.
import '@tensorflow/tfjs-core/dist/public/chained_ops/register_all_chained_ops.js';

export { io, setBackend, tensor3d } from '@tensorflow/tfjs-core';
export { setWasmPaths } from '@tensorflow/tfjs-backend-wasm/dist/index.js';
export { detectAllFaces, nets, SsdMobilenetv1Options } from '@vladmandic/face-api/dist/face-api.esm-nobundle.js';
