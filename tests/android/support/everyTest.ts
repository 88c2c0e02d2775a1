import { format } from "node:util";
import { afterEach, beforeEach, expect, jest } from "@jest/globals";
import { phone } from "./phone";

// React Native only warns of much that is wrong: a bad colour, a list inside a scroller, a lost key.
const complaints: string[] = [];

beforeEach(() => {
  phone.reset();
  for (const level of ["warn", "error"] as const) {
    jest.spyOn(console, level).mockImplementation((...parts) => {
      complaints.push(format(...parts));
    });
  }
});

afterEach(() => expect(complaints.splice(0)).toEqual([]));
