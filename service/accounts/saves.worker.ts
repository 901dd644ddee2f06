import { parentPort } from 'node:worker_threads';
import { runSaveTask, type SaveTask } from './saveTasks';

parentPort?.on('message', (task: SaveTask) => {
  try {
    parentPort?.postMessage({ result: runSaveTask(task) });
  } catch (error) {
    // Uncaught, it would end the thread, and with it the tasks that wait.
    parentPort?.postMessage({ error });
  }
});
