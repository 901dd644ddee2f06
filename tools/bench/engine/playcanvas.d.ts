/** The other engine lies here only while it is compared with ours, and its types with it. */
declare module 'playcanvas';
