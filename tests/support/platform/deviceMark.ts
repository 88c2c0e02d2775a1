/**
 * Keeps one optional mark, read through a function so that callers see the latest.
 */
let mark: string | undefined;

export const deviceMark = () => mark;
export const attachDeviceMark = (attached: string | undefined) => {
  mark = attached;
};
