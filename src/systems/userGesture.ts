/**
 * Browsers show file dialogs only shortly after a key or click. A gamepad's buttons do not count, but the shell can run code
 * in the page as if the player had clicked.
 */

/** Runs `act` at once if the browser allows dialogs now or there is no shell, otherwise a moment later through the shell. */
export function asUserGesture<T>(act: () => T | Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const run = () => {
      try {
        resolve(act());
      } catch (error) {
        reject(error);
      }
    };
    const { corvelShell, __corvelRelock: relock } = window;
    if (!corvelShell || navigator.userActivation?.isActive) {
      run();
      return;
    }
    // The shell runs this function as a user gesture. Then it locks the pointer again.
    window.__corvelRelock = () => {
      if (relock) window.__corvelRelock = relock;
      else delete window.__corvelRelock;
      run();
    };
    corvelShell.relockPointer();
  });
}
