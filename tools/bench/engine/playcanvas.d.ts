/** The package is only installed while the comparison runs, so it has no types here. */
declare module 'playcanvas';
