/**
 * The probe: a process that answers one question about the player's disks, and is killed when the answer is
 * no longer needed.
 */

import { answerKelth2, type Question } from './kelth2Detect';

process.once('message', (question: Question) => {
  const post = (message: object) => process.send?.(message);
  try {
    post({ answer: answerKelth2(question, (found) => post({ found })) });
  } catch {
    post({ answer: { failed: true } });
  }
});
