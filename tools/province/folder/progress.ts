/** A progress bar or, if stderr is no terminal, a few lines. */

const WIDTH = 32;
const LINES = 4;

export function showProgress(): (share: number) => void {
  const { stderr } = process;
  let shown = -1;
  return (share) => {
    // `npm run play` shows it in the game's window.
    process.send?.(share);
    const step = Math.floor(share * (stderr.isTTY ? 100 : LINES));
    if (step === shown) return;
    shown = step;
    const percent = `${Math.floor(share * 100)} %`.padStart(5);
    if (!stderr.isTTY) {
      stderr.write(`Painting the province:${percent}\n`);
      return;
    }
    const full = Math.round(share * WIDTH);
    stderr.write(`\r${'█'.repeat(full)}${'░'.repeat(WIDTH - full)}${percent}${share === 1 ? '\n' : ''}`);
  };
}
