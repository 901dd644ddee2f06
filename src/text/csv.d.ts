/**
 * Types a CSV import with `?raw` as one plain string.
 */
declare module '*.csv?raw' {
  const text: string;
  export default text;
}
