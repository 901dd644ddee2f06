import { parentPort } from 'node:worker_threads';
import { runSaveTask, type SaveTask } from './saveTasks';

parentPort?.on('message', (task: SaveTask) => parentPort?.postMessage(runSaveTask(task)));
