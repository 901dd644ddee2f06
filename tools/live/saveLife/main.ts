/** Runs the real application, which saves continuously until it is killed: node main.mjs FOLDER */

import { App } from '../../drive/app';

const app = await App.start({
  storageRoot: process.argv[2] ?? '',
  dataFolder: 'build/province',
  play: true,
  query: 'lab=saving',
});
await app.loaded(await app.window('game'));
process.send?.('saving');
