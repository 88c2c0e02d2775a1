/** A file that the page's build inlines: gzipped, as base64. */
declare module "packed:*" {
  const gzippedBase64: string;
  export default gzippedBase64;
}
