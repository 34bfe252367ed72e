import { expect, test } from "vitest";
import { withoutNumbers } from "./hidden-numbers.ts";

const ACCOUNTS = [
  { login: "71330218", server: "Zuvara-Europe" },
  { login: "60077001", server: "Harbour-Live" },
  { login: "60074555", server: "Harbour-Live" },
  { login: "60078555", server: "Harbour-Live" },
];

test.each([
  ["Main (Zuvara-Europe:71330218), Harbour-Live:60077001", "Main (•••218), •••001"],
  ["EA akun 60077001 @ Harbour-Live belum terhubung.", "EA akun •••001 belum terhubung."],
  ["Akun 71330218.", "Akun •••218."],
  ["60074555, 60078555", "•••4555, •••8555"],
  ["71330218, Zuvara-Europe", "•••218, •••"],
  ["tiket 713302181, harga 1.71330218", "tiket 713302181, harga 1.71330218"],
])("%s reads %s", (text, masked) => expect(withoutNumbers(text, ACCOUNTS)).toBe(masked));
