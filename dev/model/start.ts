/*
 * Runs the scripted model on its own and prints what it hears as lines of JSON, with long texts
 * cut short.
 */
import { openModel } from './server.ts';

const { address } = await openModel({
  port: Number(process.argv[2] ?? 0),
  heard: ({ folder, lastResult, model, move, step, tools, wire, words }) =>
    console.log(
      JSON.stringify({
        wire,
        model,
        folder,
        step,
        words: words.slice(-300),
        move,
        tools,
        last: lastResult.slice(0, 300),
      }),
    ),
});
console.log(`The scripted model answers at ${address}`);
