import type { Archive } from "../../files/archive";
import { decodeText } from "../../files/text";
import { elementsOf, parseXml, type XmlElement } from "../../files/xml";

/** One XML file of an Office document, with the files that it refers to. */
export interface OfficePart {
  xml: XmlElement;
  links: Link[];
}

interface Link {
  id: string;
  /** The last word of the relationship's type, which is the same in strict and transitional files. */
  kind: string;
  path: string;
}

/** A target is relative to the folder of the part that names it, unless it begins with a slash. */
function resolve(folder: string[], target: string): string {
  const segments = target.startsWith("/") ? [] : [...folder];
  for (const segment of target.split("/")) {
    if (segment === "..") segments.pop();
    else if (segment && segment !== ".") segments.push(segment);
  }
  return segments.join("/");
}

/** Writers disagree on the case of names and on escaping in them. */
function comparable(name: string): string {
  try {
    return decodeURIComponent(name).toLowerCase();
  } catch {
    return name.toLowerCase();
  }
}

export function openOfficePackage(archive: Archive) {
  const names = new Map(archive.names.map((name) => [comparable(name), name]));
  const read = (path: string) => archive.read(names.get(comparable(path)) ?? path);
  const readXml = (path: string) => {
    const bytes = read(path);
    return bytes && parseXml(decodeText(bytes));
  };

  function linksOf(path: string): Link[] {
    const folder = path.split("/").slice(0, -1);
    const listing = readXml([...folder, "_rels", `${path.split("/").at(-1)}.rels`].join("/"));
    return elementsOf(listing, "Relationship")
      .filter(({ attributes }) => attributes.TargetMode !== "External")
      .map(({ attributes: { Id = "", Type = "", Target = "" } }) => ({
        id: Id,
        kind: Type.split("/").at(-1) ?? "",
        path: resolve(folder, Target),
      }));
  }

  function part(link: Link | undefined): OfficePart | undefined {
    const xml = link && readXml(link.path);
    return xml && { xml, links: linksOf(link.path) };
  }

  return { read, part, main: part(linksOf("").find(({ kind }) => kind === "officeDocument")) };
}

export type OfficePackage = ReturnType<typeof openOfficePackage>;

/** The link that an attribute such as `r:id` names. Its prefix tells it from a plain `id`. */
export function linkAt({ links }: OfficePart, element: XmlElement | undefined, name: string) {
  const id = Object.entries(element?.attributes ?? {}).find(([key]) =>
    key.endsWith(`:${name}`),
  )?.[1];
  return links.find((link) => link.id === id);
}
