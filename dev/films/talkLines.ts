/** Two people about a ferry. Seat 0 asks, seat 1 answers: three "um", one line said twice, one long pause. */
export const talkLines: { seat: 0 | 1; text: string; pauseAfter?: number }[] = [
  { seat: 0, text: 'Good morning, Ingrid. You have sailed the first boat for thirty years.' },
  { seat: 1, text: 'Thirty one, um, in March.' },
  { seat: 0, text: 'What does the harbour look like at that hour?' },
  { seat: 1, text: 'In winter there is nothing. You steer by the lighthouse.' },
  { seat: 1, text: 'In winter there is nothing. You steer by the lighthouse, and by the sound.', pauseAfter: 2.6 },
  { seat: 0, text: 'By the sound?' },
  { seat: 1, text: 'Um, yes. The rocks answer the engine. After some years you know each one of them by its voice.' },
  { seat: 0, text: 'Who is on board so early?' },
  { seat: 1, text: 'Nurses, bakers, two teachers. And, um, a dog that travels alone.' },
  { seat: 0, text: 'Alone? Who pays for the dog?' },
  { seat: 1, text: 'Nobody. He is crew.', pauseAfter: 0.8 },
  { seat: 0, text: 'And when the sun comes up?' },
  { seat: 1, text: 'Then everybody stops talking. That is the best part of the day.' },
];
