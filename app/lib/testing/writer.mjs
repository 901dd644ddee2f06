// Writes until it is killed: node writer.mjs FOLDER
import { createServer } from 'vite';

const vite = await createServer({
  configFile: false,
  logLevel: 'error',
  server: { middlewareMode: true, ws: false },
});
const { createFileStorage } = await vite.ssrLoadModule('/app/lib/fileStorage.ts');
const storage = createFileStorage(process.argv[2]);
// Each value contains its length, so that an incomplete one can be detected.
const value = (count) =>
  `${count}:${'x'.repeat(1000 + ((count * 7919) % 60_000))}:${1000 + ((count * 7919) % 60_000)}`;
for (let count = 0; ; count++) {
  storage.setItem('corvel.settings.v1', value(count));
  storage.setItem('corvel.save.1', value(count));
  if (count % 50 === 0) process.send(count);
}
