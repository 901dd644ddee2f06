// Starts the application with a development server: changes to the game's pages show at once.
import { prepareWithProvince, start } from './start.mjs';
import { fail, root } from './steps.mjs';

try {
  await prepareWithProvince();
  const { createServer } = await import('vite');
  const server = await createServer({
    root,
    // The shell proxies the page, and the socket for hot reloads, under its own host name.
    server: { host: '127.0.0.1', allowedHosts: ['game.localhost'], hmr: { clientPort: 80 } },
  });
  await server.listen();
  const { port } = server.httpServer.address();
  await start(process.argv.slice(2), { CORVEL_DEV_URL: `http://127.0.0.1:${port}/` });
  await server.close();
} catch (error) {
  fail(error);
}
